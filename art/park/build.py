"""Builds pieces of the park: blender -b --python build.py -- [--draft] [--out FOLDER] NAME ..."""
import os
import sys

here = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, here)

import kit                                             # noqa: E402
import pieces                                          # noqa: E402

args = sys.argv[sys.argv.index('--') + 1:]
draft = '--draft' in args
root = os.path.join(here, '..', '..', 'assets')
if '--out' in args:
    root = args.pop(args.index('--out') + 1)
for name in [a for a in args if not a.startswith('--')]:
    kit.start()
    folder, make = pieces.PIECES[name]
    made, settings = make()
    things = []
    for piece in made:
        if isinstance(piece, kit.Piece):
            options = {k: v for k, v in settings.items() if k in ('size', 'normal_size', 'samples')}
            if draft:
                options = dict(size=1024, samples=3)
            piece = piece.finish(**options)
        things.append(piece)
    target = os.path.join(root, folder)
    os.makedirs(target, exist_ok=True)
    kit.export(things, os.path.join(target, name + '.glb'), settings.get('jpeg', 85))
