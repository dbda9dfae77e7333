// A program that loads this library runs on a PC, as an ordinary user. That has to be settled before it opens its log,
// which it does before it makes a client.
#include "CPath.h"
#include "Desktop.h"

namespace {

[[maybe_unused]] const bool atLoad = [] {
    CPath::setAppdataRoot(Desktop::userDataDirectory);
    return true;
}();

} // namespace
