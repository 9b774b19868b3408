#include "controls/widgets/DecimalBox.h"

#include <QtTest>

TEST(DecimalBox, PointAndCommaAreTheSameInEveryLocale)
{
    for (const char* locale : { "C", "de_DE", "de_CH", "sv_SE", "fr_FR", "hi_IN", "ar_EG", "fa_IR" })
        for (const QString typed : { "-5.2", "−5,2", "-5٫2" }) {
            TDecimalBox box;
            box.setLocale(QLocale(locale));
            box.setMinimum(-99);
            box.setSuffix(" mm");
            box.selectAll();
            for (const QChar key : typed) {
                QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, key);
                QApplication::sendEvent(&box, &press);
            }
            EXPECT_EQ(box.value(), -5.2) << qPrintable(typed) << ' ' << locale;
        }
}
