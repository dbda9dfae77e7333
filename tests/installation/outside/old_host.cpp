// A host in an older C++ that names commands and records as the controller does. It only has to build.
#include <NLxc40Mailbox.h>
#include <NMeander.h>
#include <PQ2_Interface.h>

static_assert(__cplusplus == 201103L, "the library has changed the language of its host");

int main()
{
    NMeander::tsExposure exposure = {};
    return PQ2_getExposureParameter(0, &exposure)
           || PQ2_startCommandWithParams(1, NLxc40::eCMD_goVelocity, 0, 10000, 0, 0);
}
