// What the records of the two jobs hold until a host writes them: a small meander and a short jump cut.
#pragma once

#include "NMeander.h"
#include "jumpcutrecord.h"

namespace NLxc40 {

void initMeander(NMeander::tsMeander& meander);
void initJumpCut(NJumpCut::tsJumpCut& jumpCut);

} // namespace NLxc40
