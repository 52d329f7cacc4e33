"""The boards on the outfield wall, behind home plate and beside the scoreboard. All names are invented.

Strips are shown at 3.1:1 to 5.8:1, so letters stay clear of the ends and are drawn a little wide. Grounds are calm and
dark: a pitched ball must not get lost before them."""
import math
import os
import sys

from lettering import Board

WIDE, HIGH = 2048, 448
CREAM, INK = '#efe9d8', '#0f1a24'


def wordmark():
    """The ballpark's own name, in script over a tail."""
    b = Board(WIDE, HIGH, '#12304f')
    b.bar(0, 0, WIDE, 22, '#c23a2b')
    b.bar(0, HIGH - 22, WIDE, HIGH, '#c23a2b')
    b.bar(0, 30, WIDE, 36, CREAM)
    b.bar(0, HIGH - 36, WIDE, HIGH - 30, CREAM)
    box = b.text('Mirenthal', 'script', (560, 54, 1500, 306), CREAM, shadow=('#0a1c30', 7, 7), stretch=1.12)
    y = box[3] + 22
    b.shape([(620, y + 6), (1470, y - 26), (1500, y + 20), (1420, y + 12), (660, y + 46)], '#c23a2b')
    b.text('BASEBALL PARK', 'spartan', (760, y + 44, 1330, HIGH - 48), CREAM, track=0.20)
    for x in (300, WIDE - 300):
        b.baseball(x, HIGH / 2, 108)
    return b


def site():
    """A sporting-goods house: broad diagonals in deep green."""
    b = Board(WIDE, HIGH, '#173d33')
    for i, tone in enumerate(('#1d4a3e', '#d9a53a', '#1d4a3e')):
        x = 300 + i * 62
        b.shape([(x, HIGH), (x + 210, 0), (x + 252, 0), (x + 42, HIGH)], tone)
        x = WIDE - x - 252
        b.shape([(x, HIGH), (x + 210, 0), (x + 252, 0), (x + 42, HIGH)], tone)
    b.text('DALVORIN', 'spartan', (610, 84, 1440, 268), CREAM, stretch=1.18, slant=0.12)
    b.text('BASEBALL', 'spartan', (690, 300, 1360, 364), '#d9a53a', track=0.42)
    return b


def stores():
    """A chain of corner shops."""
    b = Board(WIDE, HIGH, '#7a231c')
    b.bar(0, 0, WIDE, HIGH, '#7a231c')
    stripe = 64
    for i in range(0, WIDE, stripe * 2):                                   # an awning along the top
        b.bar(i, 0, i + stripe, 56, CREAM)
        b.disc(i + stripe / 2, 56, stripe / 2, CREAM)
        b.disc(i + stripe * 1.5, 56, stripe / 2, '#5c1812')
        b.bar(i + stripe, 0, i + stripe * 2, 56, '#5c1812')
    b.text('한모퉁이', 'round', (480, 158, 1130, 366), CREAM, stretch=1.12)
    b.bar(1186, 168, 1194, 368, '#d98f76')
    b.text('새벽까지', 'korean', (1250, 164, 1580, 254), '#f0c36a', stretch=1.1)
    b.text('열린 가게', 'korean', (1250, 276, 1580, 366), CREAM, stretch=1.1)
    return b


def slogan():
    """The home club's call to the stands."""
    b = Board(WIDE, HIGH, '#16202b')
    b.shape([(0, HIGH), (0, 250), (420, HIGH)], '#24507c')
    b.shape([(WIDE, 0), (WIDE, 198), (WIDE - 420, 0)], '#24507c')
    b.shape([(0, HIGH), (0, 330), (255, HIGH)], '#c9cfd2')
    b.shape([(WIDE, 0), (WIDE, 118), (WIDE - 255, 0)], '#c9cfd2')
    b.text('끝까지, 한 구 더', 'korean', (450, 96, 1600, 276), CREAM, stretch=1.12, slant=0.10)
    b.text('ONE MORE PITCH', 'spartan', (640, 312, 1410, 364), '#7fa9cc', track=0.34)
    return b


def career():
    """A brewer of barley tea."""
    b = Board(WIDE, HIGH, '#b58a3c')
    b.bar(0, 0, WIDE, 18, '#33240f')
    b.bar(0, HIGH - 18, WIDE, HIGH, '#33240f')
    dark = '#2b1d0c'
    for side in (-1, 1):                                                   # ears of barley
        x0 = WIDE / 2 + side * 700
        b.line([(x0 - side * 60, 380), (x0, 90)], dark, 8)
        for i in range(8):
            t = i / 8
            x, y = x0 - side * 60 * (1 - t), 330 - 240 * t
            for s in (-1, 1):
                a = -math.pi / 2 + s * 0.6 + side * 0.2
                tip = (x + math.cos(a) * 62, y + math.sin(a) * 62)
                nx, ny = -math.sin(a) * 13, math.cos(a) * 13
                mx, my = (x + tip[0]) / 2, (y + tip[1]) / 2
                b.shape([(x, y), (mx + nx, my + ny), tip, (mx - nx, my - ny)], dark)
    b.text('보리언덕', 'korean', (560, 86, 1490, 290), dark, stretch=1.2)
    b.text('시원한 보리차 한 잔', 'korean_light', (700, 316, 1350, 380), dark, track=0.04)
    return b


def wing_left():
    """A great ball and the club's name; lit board beside the scoreboard."""
    b = Board(2048, 1024, '#0e2740')
    for i in range(26):                                                    # rays from the ball
        a = i * 2 * math.pi / 26
        b.shape([(1540, 560), (1540 + math.cos(a) * 2400, 560 + math.sin(a) * 2400),
                 (1540 + math.cos(a + 0.12) * 2400, 560 + math.sin(a + 0.12) * 2400)], '#133150')
    b.disc(1540, 560, 352, '#0a1c2e')
    b.baseball(1540, 560, 318)
    b.text('DALVORIN', 'spartan', (130, 250, 1120, 430), CREAM, anchor='left', slant=0.10)
    b.text('우리 동네 야구', 'korean', (130, 490, 1080, 660), '#e0a83c', anchor='left')
    b.bar(130, 716, 720, 730, '#c23a2b')
    b.text('SINCE THE FIRST INNING', 'condensed', (130, 762, 960, 820), '#9db4c6', track=0.08, anchor='left')
    return b


def wing_right():
    """The evening programme of the park."""
    b = Board(2048, 1024, '#3a1714')
    b.shape([(0, 1024), (0, 700), (2048, 380), (2048, 1024)], '#4d1f19')
    b.shape([(0, 1024), (0, 860), (2048, 560), (2048, 1024)], '#6a2a20')
    b.text('오늘 밤', 'korean', (150, 130, 1100, 380), CREAM, anchor='left')
    b.text('불이 켜진다', 'korean', (150, 420, 1560, 680), '#eab04a', anchor='left')
    b.text('MIRENTHAL NIGHT GAMES', 'spartan', (150, 800, 1400, 872), CREAM, track=0.12, anchor='left')
    for row in range(3):                                                   # a lamp head
        for col in range(4):
            x, y = 1500 + col * 118, 130 + row * 104
            b.disc(x, y, 44, '#7c3a24')
            b.disc(x, y, 33, '#f7e3b0')
    b.bar(1450, 420, 1904, 436, '#1d0b09')
    b.bar(1660, 436, 1694, 1024, '#1d0b09')
    return b


def main(folder):
    os.makedirs(folder, exist_ok=True)
    for make in (wordmark, site, stores, slogan, career, wing_left, wing_right):
        make().save(os.path.join(folder, make.__name__ + '.png'), colours=128)
    print('adverts', folder)


if __name__ == '__main__':
    main(sys.argv[1])
