// The reader of one kind of configuration file, made by CZor7ConfigFactory. The caller owns it and may load any number
// of files with it, one after the other.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <QVariant>

#include "NZor7Config.h"
#include "z7Export.h"

class Z7_EXPORT ICZor7Config
{
public:
    virtual ~ICZor7Config() = default;

    // Loads a file and whatever it includes. False: lastErrorMessage() says why, and confData() still holds what the
    // last successful load brought.
    virtual bool loadConfig(const QString& path) = 0;

    // Loads a document from memory; its include elements are not followed. The name only labels parser errors.
    virtual bool loadConfig(const QByteArray& data, const QString& name) = 0;

    virtual QString lastErrorMessage() const = 0;
    virtual bool isValid() const = 0; // whether the last load succeeded
    virtual NZor7Config::SMetaData metaData() const = 0;

    // The parsed file as one of the map types of NZor7Config.h, for example
    // reader->confData().value<NZor7Config::TSharedMemoryMap>().
    virtual QVariant confData() const = 0;

    // What was left out of the result without failing the load; collected over all loads until it is cleared.
    virtual QStringList warnings() const = 0;
    virtual void clearWarnings() = 0;
    virtual bool hasWarnings() const = 0;
};
