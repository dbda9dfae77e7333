/* A host program in plain C that loads the machine interface library and asks it for a text. */
#include <PQ2_Interface.h>

#include <stdio.h>

int main(int argc, char** argv)
{
    char text[256] = "";
    const int result = PQ2_initializeLibrary(argc, argv, NULL, NULL, 0, 0);
    PQ2_getErrorMessageU8(PQ2_doHoming(1), text);
    PQ2_releaseLibrary();
    printf("\nz7ePQ2_Interface: %d, %s\n", result, text);
    return 0;
}
