#include "CPluginElement.h"

CPluginElement::~CPluginElement() = default;

QString CPluginElement::fileName() const
{
    const QLatin1String prefix("pi_");
    const QString library = name() + QLatin1String(".so.") + version();
    return library.startsWith(prefix) ? library : prefix + library;
}
