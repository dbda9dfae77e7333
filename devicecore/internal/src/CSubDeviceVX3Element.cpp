#include "CSubDeviceVX3Element.h"

CSubDeviceVX3Element::~CSubDeviceVX3Element() = default;
