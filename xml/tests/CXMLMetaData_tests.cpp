// The head of a file as a value: copied, streamed, empty.
#include "CXMLMetaData.h"

#include <QDataStream>

#include <gtest/gtest.h>

TEST(XMLMetaData, ChangesOnlyTheCopyThatIsWrittenTo)
{
    const CXMLMetaData original(QDate(2013, 12, 31), "author", "comment");
    CXMLMetaData copy = original;
    EXPECT_EQ(copy, original);
    copy.setComment("new");
    EXPECT_EQ(original.comment(), "comment");
    EXPECT_NE(copy, original);
}

TEST(XMLMetaData, SurvivesAStream)
{
    for (const CXMLMetaData& written : { CXMLMetaData(), CXMLMetaData(QDate(2013, 12, 31), "author", "comment") }) {
        QByteArray bytes;
        QDataStream out(&bytes, QIODevice::WriteOnly);
        out << written;
        CXMLMetaData read(QDate(2000, 1, 1), "old", "old");
        const CXMLMetaData sharing = read;
        QDataStream in(bytes);
        in >> read;
        EXPECT_EQ(read, written);
        EXPECT_FALSE(read.author().isNull()) << "readers of streams tell null and empty apart";
        EXPECT_EQ(sharing.author(), "old");
    }
}

TEST(XMLMetaData, IsEmptyUntilSomethingIsSet)
{
    CXMLMetaData metaData;
    metaData.setAuthor("");
    EXPECT_TRUE(metaData.isEmpty());
    metaData.setDate(QDate(2013, 12, 31));
    EXPECT_FALSE(metaData.isEmpty());
}
