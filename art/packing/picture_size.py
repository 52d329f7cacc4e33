"""Width and height of a PNG or JPEG from its bytes, without a library for pictures: the checks run on any machine."""
import struct


def picture_size(file):
    """(0, 0) for anything else."""
    if file[:8] == b'\x89PNG\r\n\x1a\n':
        return struct.unpack('>II', file[16:24])
    at = 2 if file[:2] == b'\xff\xd8' else len(file)
    while at + 9 <= len(file) and file[at] == 0xff:
        kind, length = struct.unpack('>BH', file[at + 1:at + 4])
        if 0xc0 <= kind <= 0xcf and kind not in (0xc4, 0xc8, 0xcc):  # the frame's head
            return struct.unpack('>HH', file[at + 5:at + 9])[::-1]
        at += 2 + length
    return 0, 0
