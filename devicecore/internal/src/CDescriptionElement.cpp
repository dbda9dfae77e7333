#include "CDescriptionElement.h"

CDescriptionElement::~CDescriptionElement() = default;
