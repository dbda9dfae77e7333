// Marks what a shared library shows to its users; everything else stays hidden inside it.
#pragma once

#define Z7_EXPORT __attribute__((visibility("default")))
