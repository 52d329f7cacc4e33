/* Draws shaded triangles into a picture with depth: the contact sheets of look.py. Compiled by it on first use. */
#include <math.h>

/* v: points already in pixels (x right, y down, z towards the eye), n: a normal a point, c: a colour a triangle.
   img: height x width x 3 floats, depth: height x width. */
void draw(const float *v, const float *n, const int *f, const float *c, int count, float *img, float *depth, int w, int h)
{
    for (int t = 0; t < count; t++) {
        const float *a = v + 3*f[3*t], *b = v + 3*f[3*t+1], *d = v + 3*f[3*t+2];
        float area = (b[0]-a[0])*(d[1]-a[1]) - (b[1]-a[1])*(d[0]-a[0]);
        if (fabsf(area) < 1e-9f) continue;
        int x0 = (int)floorf(fminf(a[0], fminf(b[0], d[0]))), x1 = (int)ceilf(fmaxf(a[0], fmaxf(b[0], d[0])));
        int y0 = (int)floorf(fminf(a[1], fminf(b[1], d[1]))), y1 = (int)ceilf(fmaxf(a[1], fmaxf(b[1], d[1])));
        if (x0 < 0) x0 = 0;
        if (y0 < 0) y0 = 0;
        if (x1 >= w) x1 = w-1;
        if (y1 >= h) y1 = h-1;
        for (int y = y0; y <= y1; y++)
            for (int x = x0; x <= x1; x++) {
                float px = x+.5f, py = y+.5f;
                float u = ((px-a[0])*(d[1]-a[1]) - (py-a[1])*(d[0]-a[0]))/area;
                float q = ((b[0]-a[0])*(py-a[1]) - (b[1]-a[1])*(px-a[0]))/area;
                if (u < 0 || q < 0 || u+q > 1) continue;
                float z = a[2] + u*(b[2]-a[2]) + q*(d[2]-a[2]);
                int i = y*w + x;
                if (z <= depth[i]) continue;
                depth[i] = z;
                float m[3], len = 0;
                for (int k = 0; k < 3; k++) {
                    m[k] = n[3*f[3*t]+k]*(1-u-q) + n[3*f[3*t+1]+k]*u + n[3*f[3*t+2]+k]*q;
                    len += m[k]*m[k];
                }
                len = 1/sqrtf(len+1e-9f);
                float sun = (-.45f*m[0] + .65f*m[1] + .61f*m[2])*len, sky = .5f + .5f*m[1]*len;
                float light = .30f + .25f*sky + .55f*(sun > 0 ? sun : 0);
                for (int k = 0; k < 3; k++) img[3*i+k] = c[3*t+k]*light;
            }
    }
}
