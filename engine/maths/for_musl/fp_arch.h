/* musl leaves this file to each processor; here it clears the way for names that glibc has taken. */
#define __sin kernel_sin
#define __cos kernel_cos
#define __tan kernel_tan
#define __sinl kernel_sinl
#define __cosl kernel_cosl
#define __tanl kernel_tanl
#define __lgamma_r kernel_lgamma_r
