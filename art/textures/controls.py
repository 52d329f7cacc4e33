"""Keyboard and mouse at a glance for the settings page, 2048 x 1010, light on dark."""
import sys

from lettering import Board

GROUND, KEY, RIM, QUIET, TEXT, SOFT = '#0c1219', '#1b2632', '#33465a', '#131b24', '#f1eee5', '#9fb0bf'
MOVE, ACT, PITCH = '#4f9d74', '#c8923c', '#b4574a'
UNIT, GAP = 104, 10

# label, width in units, use, colour
ROWS = (
    (('Esc', 1.25, '일시정지', MOVE), (None, 0.45), ('1', 1, '구종', PITCH), ('2', 1, '구종', PITCH), ('3', 1, '구종', PITCH),
     ('4', 1, '구종', PITCH), ('5', 1), ('6', 1), (None, 1.3), ('F11', 1.5, '전체화면', MOVE)),
    (('Tab', 1.5, '송구 루', ACT), ('Q', 1, '다이빙', ACT), ('W', 1, '앞', MOVE), ('E', 1, '포구', ACT), ('R', 1, '공 요청', ACT),
     ('T', 1, '타임', ACT), ('Y', 1), ('U', 1), (None, 0.02), ('Enter', 2, '내 차례까지', MOVE)),
    (('Caps', 1.75), ('A', 1, '왼쪽', MOVE), ('S', 1, '뒤', MOVE), ('D', 1, '오른쪽', MOVE), ('F', 1, '송구', ACT),
     ('G', 1, '맨손', ACT), ('H', 1), ('J', 1)),
    (('Shift', 2.25, '달리기', MOVE), ('Z', 1, '전력', PITCH), ('X', 1, '글러브\n토스', ACT), ('C', 1, '슬라이딩', ACT),
     ('V', 1, '진루\n포기', ACT), ('B', 1), ('N', 1), ('M', 1)),
    (('Ctrl', 1.25), (None, 1.2), ('Space', 5.3, '점프 포구  ·  투구·릴리스  ·  블로킹', ACT)),
)


def size_of(words, height):
    return height * sum(0.92 if ord(c) > 0x1100 else 0.5 for c in words)


def words(b, text, x, y, height, fill, face='korean', anchor='middle'):
    """One line of a fixed size, its middle at y."""
    b.line_of(text, face, x, y, height * 1.12, fill, anchor)


def keyboard(b, left, top):
    for r, row in enumerate(ROWS):
        x, y = left, top + r * (UNIT + GAP)
        for key in row:
            label, units = key[0], key[1]
            wide = units * (UNIT + GAP) - GAP
            if label:
                used = len(key) > 2
                b.bar(x, y, x + wide, y + UNIT, RIM if used else '#1a232d', 12)
                b.bar(x + 2, y + 2, x + wide - 2, y + UNIT - 2, KEY if used else QUIET, 10)
                if used:
                    use, tone = key[2], key[3]
                    b.bar(x + 14, y + UNIT - 12, x + wide - 14, y + UNIT - 7, tone, 2)
                    words(b, label, x + 14, y + 25, 25, SOFT, 'condensed', 'left')
                    lines = use.split('\n')
                    tall = 26 if max(size_of(line, 26) for line in lines) < wide - 14 else 21
                    if len(lines) > 1:
                        tall = 20
                    for i, line in enumerate(lines):
                        words(b, line, x + wide / 2, y + 62 + (i - (len(lines) - 1) / 2) * 24 + 3 * (len(lines) - 1),
                              tall, TEXT)
                else:
                    words(b, label, x + 14, y + 25, 25, '#3d4b59', 'condensed', 'left')
            x += wide + GAP


def mouse(b, x, y):
    b.bar(x, y, x + 210, y + 330, RIM, 105)
    b.bar(x + 3, y + 3, x + 207, y + 327, KEY, 102)
    b.bar(x + 103, y + 3, x + 107, y + 140, RIM)
    b.bar(x + 3, y + 140, x + 207, y + 143, RIM)
    b.bar(x + 94, y + 50, x + 116, y + 108, SOFT, 11)
    b.disc(x + 56, y + 84, 14, ACT)
    b.disc(x + 154, y + 84, 14, ACT)
    b.line([(x + 56, y + 84), (x + 56, y - 36), (x + 10, y - 36)], ACT, 3)
    b.line([(x + 154, y + 84), (x + 154, y - 36), (x + 200, y - 36)], ACT, 3)
    words(b, '왼쪽', x - 4, y - 54, 22, SOFT, anchor='right')
    words(b, '주 동작', x - 4, y - 22, 28, TEXT, anchor='right')
    words(b, '오른쪽', x + 214, y - 54, 22, SOFT, anchor='left')
    words(b, '다이빙·슬라이딩', x + 214, y - 22, 28, TEXT, anchor='left')


def main(path):
    b = Board(2048, 1010, GROUND)
    keyboard(b, 60, 60)
    mouse(b, 1530, 190)
    b.bar(60, 670, 1988, 673, '#22303d')
    columns = (
        ('수비·주루', ACT, (('E', '포구'), ('Space', '점프 포구'), ('F', '송구'), ('Tab', '송구 루'), ('G', '맨손'), ('X', '글러브 토스'),
                        ('Q', '다이빙'), ('C', '슬라이딩'), ('R', '공 요청'), ('T', '타임'), ('V', '진루 포기'))),
        ('투수', PITCH, (('Space', '투구·릴리스'), ('1~4', '구종'), ('Shift+1~3', '견제'), ('Z', '전력'))),
        ('포수', PITCH, (('Space', '블로킹'), ('F', '송구'), ('R', '공 요청'), ('G', '공 줍기'))),
        ('공통', MOVE, (('W A S D', '이동'), ('Shift', '달리기'), ('Esc', '일시정지'), ('Enter', '벤치: 내 차례까지'))),
    )
    x = 60
    for title, tone, entries in columns:
        b.bar(x, 708, x + 8, 742, tone, 3)
        words(b, title, x + 24, 725, 32, TEXT, anchor='left')
        for i, (key, use) in enumerate(entries):
            cx, cy = x + (i // 4) * 272, 796 + (i % 4) * 52
            wide = size_of(key, 25) + 30
            b.bar(cx, cy - 20, cx + wide, cy + 20, RIM, 8)
            b.bar(cx + 2, cy - 18, cx + wide - 2, cy + 18, KEY, 7)
            words(b, key, cx + wide / 2, cy, 25, TEXT, 'condensed')
            words(b, use, cx + wide + 14, cy, 25, SOFT, anchor='left')
        x += 272 * ((len(entries) + 3) // 4) + (50 if len(entries) > 4 else 96)
    b.save(path, colours=96)
    print('controls', path)


if __name__ == '__main__':
    main(sys.argv[1])
