#include "imaging/io/blocks/PhotoshopResources.h"

#include "imaging/io/blocks/IptcInfo.h"

#include <QCryptographicHash>

#include <gtest/gtest.h>

TEST(PhotoshopResources, AChecksumThatWasRightStaysSo)
{
    const auto resourcesOf = [](const QByteArray& text, const QByteArray& checksum) {
        TIEIPTCInfoList info;
        info.AddStringItem(2, 120, text);
        return info.SaveToStandardBuffer(true).mid(IEPhotoshopHeader.size())
            + QByteArray("8BIM\4\x25\0\0\0\0\0\x10", 12) + checksum;
    };
    const auto checksumOf = [](const QByteArray& text) {
        return QCryptographicHash::hash(
            QByteArray("\x1C\2\x78\0", 4) + char(text.size()) + text, QCryptographicHash::Md5);
    };
    const auto edit = [](TIEIPTCInfoList& info) {
        info.Clear();
        info.AddStringItem(2, 120, "later");
    };
    const QByteArray wrong(16, 'x');
    EXPECT_EQ(
        IEEditIPTCRecords(resourcesOf("once", checksumOf("once")), edit), resourcesOf("later", checksumOf("later")));
    EXPECT_EQ(IEEditIPTCRecords(resourcesOf("once", wrong), edit), resourcesOf("later", wrong));
}
