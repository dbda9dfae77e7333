// The version of the program. Its file also carries it as a text, for tools that look into the file.
#pragma once

extern const char* const cZ7AppVersion;
