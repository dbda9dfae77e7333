#include "NZor7Config.h"

namespace NZor7Config {

SNode::~SNode() = default;

SGroup::~SGroup() = default;

SObject::~SObject()
{
    delete bitSet;
    delete enumItems;
    delete minObjects;
    delete maxObjects;
}

} // namespace NZor7Config
