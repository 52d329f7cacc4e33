#!/usr/bin/python3
"""Last step of every workshop: makes the models under assets/ as small as nobody sees.

    art/packing/pack.py [--check] [part of a file name ...]

Pictures get the size that a full screen reads of them where one comes nearest, vertices 16 and 8 bits instead of 32.
Positions stay to the last bit: where gloves and soles are decides plays. What is packed stays as it is, so this may run
as often as one likes; --check only tells what is not. Needs numpy, and Pillow where a picture changes.
"""
import glob
import io
import os
import sys
from fnmatch import fnmatch

import numpy as np

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(HERE, '..', 'bodies'), os.path.join(HERE, '..', 'textures')]
from glb import Glb
from picture_size import picture_size

ASSETS = os.path.join(HERE, '..', '..', 'assets')
QUANTIZED = 'KHR_mesh_quantization'

# Longest side of a picture, by model and picture; the first row that fits holds. What none names stays as it was made:
# faces, shirts and the leather's relief are looked at from a hand's breadth.
SIDES = (
    ('stadium_pack/Dugout_Shell.glb', 'floor_colour', None),  # its fine grains lie before one's feet
    ('stadium_pack/Dugout_Shell.glb', 'c*_colour', 512),
    ('stadium_pack/Water_Cooler.glb', '*', 512),
    ('stadium_pack/*', '*_colour', 1024),
    ('stadium_pack/*', '*', 512),
    ('zentrofal/Base_*', '*', 512),
    ('zentrofal/Home_Plate.glb', '*', 512),
    ('zentrofal/Pitching_Rubber.glb', '*', 512),
    ('*', 'bat_*', 1024),
    ('*', '*_orm', 512),
    ('zentrofal/*', '*_colour', 1024),
    ('player/catcher_modern_v3/catcher_mitt_modern.glb', '*_colour', 1024),
    ('player/fielder.glb', 'cap', 1024),
    ('player/*fp_arms.glb', 'skin_near', 1024),
)


def longest_side(model, picture):
    return next((side for file, name, side in SIDES if fnmatch(model, file) and fnmatch(picture, name)), None)


def smaller(file, side, colour):
    """The same picture with no side above `side`; the file itself where it is small enough, or a PNG: partly clear."""
    if max(picture_size(file)) <= side or file[:2] != b'\xff\xd8':
        return file
    from PIL import Image  # here, so that checking does without
    from imaging import halve, to_linear, to_srgb
    picture = np.asarray(Image.open(io.BytesIO(file)), np.float32) / 255
    picture = to_linear(picture) if colour else picture
    while max(picture.shape) > side:
        picture = halve(picture[:picture.shape[0] // 2 * 2, :picture.shape[1] // 2 * 2])
    picture = to_srgb(picture) if colour else picture
    out = io.BytesIO()
    # The channels of a relief are numbers of their own: none may be kept coarser than the others.
    Image.fromarray(np.clip(np.rint(picture * 255), 0, 255).astype(np.uint8)).save(
        out, 'JPEG', quality=88, subsampling=2 if colour else 0, optimize=True)
    return out.getvalue()


def share(values, kind):
    """0..1 or -1..1 as whole numbers, padded to steps of four bytes."""
    packed = np.rint(np.clip(values, -1, 1) * np.iinfo(kind).max).astype(kind)
    spare = -packed.shape[1] * packed.itemsize % 4 // packed.itemsize
    return np.pad(packed, ((0, 0), (0, spare)))


def weights(values):
    """In 255 parts that make a whole."""
    whole = values / np.maximum(values.sum(1, keepdims=True), 1e-9) * 255
    parts = np.floor(whole).astype(int)
    rank = np.argsort(np.argsort(parts - whole, 1, kind='stable'), 1)  # the most cut off comes first
    return (parts + (rank < 255 - parts.sum(1, keepdims=True))).astype(np.uint8)


def packed(name, values):
    """An attribute in fewer bytes; None where it has to stay."""
    if name == 'NORMAL':
        return share(values, np.int16)
    if name == 'TANGENT':
        return share(values, np.int8)
    if name == 'TEXCOORD_0' and values.min() >= 0 and values.max() <= 1:  # others tile
        return share(values, np.uint16)
    if name == 'WEIGHTS_0':
        return weights(values)
    return None


class Packer:
    def __init__(self, path, model):
        self.glb, self.model = Glb(path), model

    def pictures(self):
        """Packs them and yields what it changed."""
        doc = self.glb.doc
        colours = {doc['textures'][m[k]['index']]['source'] for n in doc.get('materials', ())
                   for m in (n, n.get('pbrMetallicRoughness', {})) for k in ('baseColorTexture', 'emissiveTexture')
                   if k in m}
        for i, image in enumerate(doc.get('images', ())):
            side = longest_side(self.model, image.get('name', ''))
            file = self.glb.view(image['bufferView'])
            new = smaller(file, side, i in colours) if side else file
            if new is not file:
                image.update(bufferView=self.glb.add_view(new), mimeType='image/jpeg')
                yield 'picture %s: %d -> %d kB' % (image.get('name'), len(file) // 1000, len(new) // 1000)

    def vertices(self):
        doc, done = self.glb.doc, {}
        for part in (p for m in doc.get('meshes', ()) for p in m['primitives']):
            for name, old in part['attributes'].items():
                if old not in done:
                    done[old] = self._packed(name, old)
                part['attributes'][name] = done[old]
        changed = sum(new != old for old, new in done.items())
        if changed:
            for key in ('extensionsUsed', 'extensionsRequired'):
                doc[key] = sorted({*doc.get(key, ()), QUANTIZED})
            yield '%d lists of vertices' % changed

    def _packed(self, name, index):
        accessor = self.glb.doc['accessors'][index]
        wide = accessor['type']
        new = packed(name, self.glb.array(index)) if accessor['componentType'] == 5126 else None
        if new is None:
            return index
        made = self.glb.add_array(new, target=34962)
        self.glb.doc['accessors'][made].update(type=wide, normalized=True)
        step = new.shape[1] * new.itemsize
        self.glb.doc['bufferViews'][self.glb.doc['accessors'][made]['bufferView']]['byteStride'] = step
        return made


def main(arguments):
    only_check = '--check' in arguments
    wanted = [a for a in arguments if not a.startswith('-')]
    loose = 0
    for path in sorted(glob.glob(os.path.join(ASSETS, '**', '*.glb'), recursive=True)):
        model = os.path.relpath(path, ASSETS)
        if wanted and not any(w in model for w in wanted):
            continue
        packer, before = Packer(path, model), os.path.getsize(path)
        changes = [*packer.pictures(), *packer.vertices()]
        if not changes:
            continue
        loose += 1
        if only_check:
            print('%s is not packed (art/packing/pack.py): %s' % (model, ', '.join(changes)))
            continue
        packer.glb.save(path)
        print('%s: %d -> %d kB' % (model, before // 1000, os.path.getsize(path) // 1000))
    return 1 if only_check and loose else 0


if __name__ == '__main__':
    sys.exit(main(sys.argv[1:]))
