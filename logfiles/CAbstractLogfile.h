// The base of every kind of log object: printf-style texts become finished ones, which each kind writes its own way.
#pragma once

#include "ICPreLogfile.h"

#include <type_traits>

// `Interface` is ICLogfile, or ICPreLogfile for the log object that has a prefix.
template<class Interface>
class Z7_EXPORT CAbstractLogfile : public Interface
{
public:
    bool isPreLogfile() const override { return std::is_same_v<Interface, ICPreLogfile>; }
    QString ipString(const QHostAddress& host, quint16 port) const override;

    void printf(QString format, ...) override;
    void printf(unsigned int mask, QString format, ...) override;
    void vprintf(QString format, va_list arguments) override;
    void printfMessageBoard(QString format, ...) override;
};
