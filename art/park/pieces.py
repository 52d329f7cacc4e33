"""Every piece by its file name: the folder under assets/ and what makes it."""
import functools

import dugout
import fence
import field
import shell

PIECES = {
    'Dugout_Shell': ('stadium_pack', shell.dugout_shell),
    'Dugout_Bench': ('stadium_pack', dugout.bench),
    'Bat_Rack': ('stadium_pack', dugout.bat_rack),
    'Helmet_Shelf': ('stadium_pack', dugout.helmet_shelf),
    'Water_Cooler': ('stadium_pack', dugout.water_cooler),
    'Dugout_TV': ('stadium_pack', dugout.television),
    'Fence_Padding': ('stadium_pack', fence.padding),
    'Fence_Frame': ('stadium_pack', fence.frame),
    'Foul_Pole': ('stadium_pack', fence.foul_pole),
    'Backstop_Module': ('stadium_pack', fence.backstop),
    'Grandstand_Module': ('stadium_pack', fence.grandstand),
    'Base_1': ('zentrofal', functools.partial(field.base, 1)),
    'Base_2': ('zentrofal', functools.partial(field.base, 2)),
    'Base_3': ('zentrofal', functools.partial(field.base, 3)),
    'Home_Plate': ('zentrofal', field.home_plate),
    'Pitching_Rubber': ('zentrofal', field.pitching_rubber),
}
