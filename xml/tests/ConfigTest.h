// Helpers for the tests of the configuration readers.
#pragma once

#include <QRegularExpression>

#include <gtest/gtest.h>
#include <memory>
#include <vector>

#include "CZor7ConfigFactory.h"
#include "PostedTexts.h"
#include "TestFiles.h"

// A document with one mistake. The bar stands at the end of the start tag that the message must name.
struct SMistake {
    const char* document;
    const char* message;
};

// Every mistake ends the load with a message that leads to its place in the file, and leaves the reader's result alone.
inline void expectMessages(const QString& kind, const QString& readerName, const std::vector<SMistake>& mistakes)
{
    CPostedTexts posted;
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createZor7Config(kind, posted.log()));
    const QString path = "/tmp/50%s %2.xml"; // a path is never taken for a format

    for (const SMistake& mistake : mistakes) {
        QString document = mistake.document;
        const int mark = document.indexOf('|');
        document.remove(mark, 1);
        writeFile(path, document.toUtf8());
        posted.take();

        EXPECT_FALSE(reader->loadConfig(path)) << mistake.document;
        EXPECT_FALSE(reader->isValid());

        const QString before = document.left(mark);
        const QString tag = before.mid(before.lastIndexOf('<') + 1).section(QRegularExpression("\\s"), 0, 0);
        const QString place = QString("In file \"%1\" (line %2, column %3) at tag <%4>: ")
                                  .arg(path, QString::number(before.count('\n') + 1),
                                       QString::number(before.size() - before.lastIndexOf('\n')), tag);
        EXPECT_EQ(reader->lastErrorMessage(), place + mistake.message);
        EXPECT_EQ(posted.take(), QStringList("Error, [" + readerName + "] " + reader->lastErrorMessage()));
    }
}
