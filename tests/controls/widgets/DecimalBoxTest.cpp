#include "controls/widgets/DecimalBox.h"

#include <QtTest>

TEST(DecimalBox, PointAndCommaAreTheSameInEveryLocale)
{
    for (const QLocale& locale : { QLocale::c(), QLocale(QLocale::German), QLocale(QLocale::French) })
        for (const char* typed : { "5.2", "5,2" }) {
            TDecimalBox box;
            box.setLocale(locale);
            box.setSuffix(" mm");
            box.selectAll();
            QTest::keyClicks(&box, typed);
            EXPECT_EQ(box.value(), 5.2) << typed << locale.name().toStdString();
        }
}
