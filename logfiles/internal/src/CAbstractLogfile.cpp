#include "CAbstractLogfile.h"

#include "Fill.h"

#include <QHostAddress>

#include <cstdio>

namespace {

QString formatted(const QString& format, va_list arguments)
{
    const QByteArray utf8 = format.toUtf8();
    char line[512];
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(line, sizeof line, utf8.constData(), arguments);
    QString text;
    if (length < 0) {
        text = format; // not a valid format: better the raw text than nothing
    } else if (static_cast<size_t>(length) < sizeof line) {
        text = QString::fromUtf8(line, length);
    } else {
        QByteArray longLine(length, Qt::Uninitialized);
        std::vsnprintf(longLine.data(), static_cast<size_t>(length) + 1, utf8.constData(), again);
        text = QString::fromUtf8(longLine.constData(), length);
    }
    va_end(again);
    return text;
}

} // namespace

template<class Interface>
QString CAbstractLogfile<Interface>::ipString(const QHostAddress& host, quint16 port) const
{
    return fill("%1:0x%2", host.toString(), hex(port, 4));
}

template<class Interface>
void CAbstractLogfile<Interface>::printf(QString format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vprintf(format, arguments);
    va_end(arguments);
}

template<class Interface>
void CAbstractLogfile<Interface>::printf(unsigned int mask, QString format, ...)
{
    if (!this->doTrace(mask))
        return;
    va_list arguments;
    va_start(arguments, format);
    vprintf(format, arguments);
    va_end(arguments);
}

template<class Interface>
void CAbstractLogfile<Interface>::vprintf(QString format, va_list arguments)
{
    this->writeText(formatted(format, arguments));
}

template<class Interface>
void CAbstractLogfile<Interface>::printfMessageBoard(QString format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    this->postText(formatted(format, arguments));
    va_end(arguments);
}

template class CAbstractLogfile<ICLogfile>;
template class CAbstractLogfile<ICPreLogfile>;
