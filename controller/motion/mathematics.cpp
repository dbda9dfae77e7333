// Integer square roots.
#include "mathematics.h"

// Like the long division taught at school, two bits of x for each bit of the result.
u64 root_2_64_3(u64 x)
{
    u64 root = 0;
    for (u64 bit = 1ULL << 62; bit != 0; bit >>= 2) {
        const u64 trial = root + bit;
        root >>= 1;
        if (trial <= x) {
            x -= trial;
            root += bit;
        }
    }
    return root;
}
