#include "XmlBytes.h"

#include <QDomDocument>
#include <QTextStream>

QByteArray xmlBytes(const QDomDocument& document, const QString& codec)
{
    constexpr int cIndentation = 3;
    QByteArray bytes;
    QTextStream stream(&bytes, QIODevice::WriteOnly);
    stream.setAutoDetectUnicode(false);
    stream.setCodec(codec.toLatin1().constData());
    stream.setGenerateByteOrderMark(true);
    document.save(stream, cIndentation, QDomNode::EncodingFromTextStream);
    stream.flush();
    return bytes;
}
