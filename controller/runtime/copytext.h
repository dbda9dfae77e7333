// Puts a text into a field of a record, cut to fit with its terminating 0.
#pragma once

#include <cstdio>

template<size_t size>
void copyText(char (&field)[size], const char* text)
{
    std::snprintf(field, size, "%s", text);
}
