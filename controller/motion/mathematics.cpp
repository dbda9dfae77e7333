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

u32 root_2_64_1(u64 x)
{
    return static_cast<u32>(root_2_64_3(x));
}

u64 root_2_64_2(u64 x)
{
    return root_2_64_3(x);
}

i64 root_2_64_4(i64 x)
{
    return x < 4 ? x / 4 + 1 : static_cast<i64>(root_2_64_3(static_cast<u64>(x)));
}
