#include "controls/dialogs/previews/PreviewsDialog.h"

#include "controls/widgets/SliderBox.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/processing/effects/ApplyEffect.h"
#include "imaging/processing/effects/EffectsChain.h"
#include "tests/support/Pictures.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QListWidget>
#include <QPushButton>
#include <QTest>

namespace {

class PreviewsDialog : public testing::Test
{
protected:
    PreviewsDialog()
    {
        InstallPreviewsDialog();
        View.CurrentBitmap() = Picture;
        Proc.OnPreview = [this](QWidget& form) {
            QTimer::singleShot(0, &form, [&] { User(static_cast<TfPreviews&>(form)); });
        };
    }

    bool Run(TPreviewEffects effects, std::function<void(TfPreviews&)> user)
    {
        User = std::move(user);
        return Proc.DoPreviews(effects);
    }

    template <typename T = TSliderBox> static T& Control(TfPreviews& form, const QString& name)
    {
        for (T* control : form.findChildren<T*>(name))
            if (control->isVisible())
                return *control;
        throw std::logic_error(name.toStdString());
    }

    static void Choose(TfPreviews& form, const QString& name, const QString& item)
    {
        auto& box = Control<QComboBox>(form, name);
        box.setCurrentText(item);
        Q_EMIT box.activated(box.currentIndex());
    }

    static void Drag(TfPreviews& form, QPointF from, QPointF to, Qt::KeyboardModifiers keys = {})
    {
        auto& pane = Control<TPreviewPane>(form, "SourcePane");
        const auto place = [&](QPointF point) { return pane.Geometry().FromImage(point).toPoint(); };
        QTest::mousePress(&pane, Qt::LeftButton, keys, place(from));
        QMouseEvent move(QEvent::MouseMove, place(to), place(to), Qt::NoButton, Qt::LeftButton, keys);
        QApplication::sendEvent(&pane, &move);
        QTest::mouseRelease(&pane, Qt::LeftButton, keys, place(to));
    }

    static bool Settles(TfPreviews& form)
    {
        return QTest::qWaitFor([&] { return form.Renderer().State() == TPreviewRenderer::Ready; }, 60000);
    }

    TIEBitmap With(const TIEImageEffect& effect) const
    {
        TIEBitmap result = Picture;
        std::ignore = IEApplyEffect(result, effect);
        return result;
    }

    const TIEBitmap Picture = NoisyPicture(90, 60);
    TZidarUdView View;
    TZidarUdProc& Proc = View.Proc();
    std::function<void(TfPreviews&)> User;
};

} // namespace

TEST_F(PreviewsDialog, EveryPageShowsWhatItsDescriptionDoes)
{
    EXPECT_FALSE(Run({}, [&](TfPreviews& form) {
        EXPECT_EQ(size_t(form.findChild<QListWidget*>()->count()), IEEffectKinds().size());
        auto& pane = Control<TPreviewPane>(form, "ResultPane");
        for (const TIEEffectKind* page : IEEffectKinds()) {
            form.ShowPage(page->Operation);
            for (TSliderBox* slider : form.findChildren<TSliderBox*>())
                if (slider->isVisible())
                    slider->SpinBox().stepBy(slider->Value() > 200 ? -5 : 5);
            EXPECT_TRUE(Settles(form)) << page->Name;
            const QImage shown = pane.grab(pane.Geometry().ShownRect()).toImage();
            if (const TIEBitmap expected = With(form.Effect()); !expected.HasAlphaChannel(true)) {
                EXPECT_EQ(shown, expected.ToQImage().convertToFormat(shown.format()))
                    << form.Effect().AsString().toStdString();
            }
        }
        form.reject();
    }));
    EXPECT_TRUE(SamePicture(View.CurrentBitmap(), Picture));
    EXPECT_EQ(Proc.IPDialogParams().HSV_H, 0);
    EXPECT_EQ(Proc.IPDialogParams().DialogWidth, 619);
    EXPECT_EQ(Proc.IPDialogParams().DialogLeft, -1);
    EXPECT_FALSE(Proc.CanUndo());
}

TEST_F(PreviewsDialog, TabGoesFromTheListToTheSlidersAndThenToTheButtons)
{
    Run({ peContrast, peHSL }, [](TfPreviews& form) {
        for (const TPreviewEffect page : { peContrast, peHSL, peContrast }) {
            form.ShowPage(page);
            form.findChild<QListWidget*>()->setFocus();
            QStringList way;
            for (int i = 0; i < 3; ++i) {
                QTest::keyClick(form.focusWidget(), Qt::Key_Tab);
                way += form.focusWidget()->parentWidget()->objectName();
            }
            EXPECT_EQ(way.join(' '), page == peHSL ? "Hue Hue Saturation" : "Contrast Contrast Brightness");
        }
        for (int i = 0; i < 2; ++i)
            QTest::keyClick(form.focusWidget(), Qt::Key_Tab);
        EXPECT_EQ(form.focusWidget()->objectName(), "ResetButton");
        form.reject();
    });
    Run(peAll, [](TfPreviews& form) {
        QListWidget& list = *form.findChild<QListWidget*>();
        for (int row = 0; row < list.count(); ++row) {
            list.setCurrentRow(row);
            list.setFocus();
            QSet<QWidget*> reached;
            for (int i = 0; i < 60 && !reached.contains(&list); ++i) {
                QTest::keyClick(form.focusWidget(), Qt::Key_Tab);
                reached += form.focusWidget();
            }
            for (QWidget* control : form.findChildren<QWidget*>())
                EXPECT_TRUE(reached.contains(control) || !control->isVisible() || !control->isEnabled()
                    || control->window() != &form || !(control->focusPolicy() & Qt::TabFocus) || control->focusProxy())
                    << list.item(row)->text().toStdString() << ": " << control->objectName().toStdString();
        }
        form.reject();
    });
}

TEST_F(PreviewsDialog, ItGrowsWithTheLetters)
{
    const QFont usual = QApplication::font();
    QFont large = usual;
    large.setPixelSize(36);
    QApplication::setFont(large);
    Run({ peContrast }, [](TfPreviews& form) {
        EXPECT_GT(form.width(), 700);
        form.reject();
    });
    QApplication::setFont(usual);
}

TEST_F(PreviewsDialog, OkAppliesTheLastChangeWithinTheSelection)
{
    View.SelectEllipse(10, 10, 69, 49);
    EXPECT_TRUE(Run({ peContrast, peLens }, [](TfPreviews& form) {
        for (const int brightness : { 10, -50, 40 })
            Control(form, "Brightness").SetValue(brightness);
        form.move(30, 40);
        form.accept();
    }));
    TIEBitmap expected = Picture;
    View.SelectionMask().CopyIEBitmap(expected, With(Proc.IPDialogParams()), false, false, false);
    EXPECT_TRUE(SamePicture(View.CurrentBitmap(), expected));
    EXPECT_EQ(Proc.UndoCaption(0), "Brightness +40");
    EXPECT_EQ(Proc.PreviewsLog(), QStringList("Contrast 0 Brightness 40"));

    Run({ peContrast, peRotate }, [](TfPreviews& form) {
        EXPECT_EQ(form.pos(), QPoint(30, 40));
        EXPECT_EQ(Control(form, "Brightness").Value(), 40);
        Control<QPushButton>(form, "ResetButton").click();
        EXPECT_EQ(Control(form, "Brightness").Value(), 0);
        form.ShowPage(peRotate);
        Control(form, "Angle").SetValue(90);
        form.accept();
    });
    EXPECT_EQ(View.CurrentBitmap().Height(), 90);
}

TEST_F(PreviewsDialog, ApplyStacksEffectsIntoOneUndoEntry)
{
    const auto apply = [](TfPreviews& form) {
        auto& list = *form.findChild<QListWidget*>();
        Control<QPushButton>(form, "ApplyButton").click();
        EXPECT_TRUE(QTest::qWaitFor([&] { return list.isEnabled(); }, 60000));
    };
    const auto brightenAndHalve = [&](TfPreviews& form) {
        form.ShowPage(peContrast);
        Control(form, "Brightness").SetValue(40);
        apply(form);
        EXPECT_EQ(Control(form, "Brightness").Value(), 0);
        form.ShowPage(peResize);
        apply(form);
    };
    View.SelectEllipse(10, 10, 69, 49);
    TIEImageEffect brighter(peContrast);
    brighter.Contrast_Brightness = 40;
    TIEBitmap expected = Picture;
    View.SelectionMask().CopyIEBitmap(expected, With(brighter), false, false, false);
    ASSERT_TRUE(IEApplyEffect(expected, peResize));

    Run({}, [&](TfPreviews& form) {
        brightenAndHalve(form);
        form.reject();
    });
    EXPECT_TRUE(SamePicture(View.CurrentBitmap(), Picture));
    Run({}, [&](TfPreviews& form) {
        brightenAndHalve(form);
        form.accept(); // doesn't halve again
    });
    EXPECT_TRUE(SamePicture(View.CurrentBitmap(), expected));
    EXPECT_EQ(Proc.PreviewsLog(), QStringList({ "Contrast 0 Brightness 40", "Resize - 50%" }));
    EXPECT_EQ(Proc.UndoCaption(0), "Brightness +40, Resize - 50%");
    Proc.Undo();
    EXPECT_TRUE(SamePicture(View.CurrentBitmap(), Picture));

    Proc.PreviewsParams |= prppSingleEffectOnly;
    Run({}, [](TfPreviews& form) {
        EXPECT_FALSE(form.findChild<QPushButton*>("ApplyButton"));
        form.reject();
    });
}

TEST_F(PreviewsDialog, ALockedPreviewStaysButOkAppliesTheControls)
{
    Run(peRGB, [](TfPreviews& form) {
        EXPECT_TRUE(Settles(form));
        const auto shown = form.Renderer().Result();
        Control<QCheckBox>(form, "LockCheckBox").click();
        Control(form, "Red").SetValue(80);
        EXPECT_EQ(form.Renderer().Result(), shown);
        form.accept();
    });
    EXPECT_EQ(Proc.IPDialogParams().RGB_R, 80);
    EXPECT_TRUE(SamePicture(View.CurrentBitmap(), With(Proc.IPDialogParams())));
    EXPECT_TRUE(Proc.PreviewsParams & prppDefaultLockPreview);
}

TEST_F(PreviewsDialog, TransparencyReachesOnlyTheSelectionOfAnyFormat)
{
    for (const TIEPixelFormat format : { ie8g, ie24RGB, ie32RGB }) {
        View.CurrentBitmap() = NoisyPicture(90, 60, format, format == ie32RGB);
        const TIEBitmap before = View.CurrentBitmap();
        View.SelectEllipse(10, 10, 69, 49);
        Run(peTransparency, [](TfPreviews& form) {
            Control(form, "Tolerance").SetValue(255);
            form.accept();
        });
        EXPECT_EQ(AlphaAt(View.CurrentBitmap(), 40, 30), 0);
        for (const int outside : { 2, 11, 12, 13 })
            EXPECT_EQ(AlphaAt(View.CurrentBitmap(), outside, 11), AlphaAt(before, outside, 11));
        Proc.Undo();
        EXPECT_TRUE(SamePicture(View.CurrentBitmap(), before));
    }
}

TEST_F(PreviewsDialog, ValuesFollowEachOtherAndTheMouse)
{
    Run({ peCrop, peResize, peFFT }, [](TfPreviews& form) {
        const TIEImageEffect& effect = form.Effect();
        form.ShowPage(peCrop);
        for (const char* proportions : { "1 : 1", "3 : 2", "Free" })
            Choose(form, "Proportions", proportions);
        EXPECT_EQ(IECroppedRect(effect, { 90, 60 }), QRect(0, 0, 90, 60));
        Drag(form, { 20, 10 }, { 59, 39 });
        Drag(form, { 40, 25 }, { 45, 20 });
        Drag(form, { 64, 20 }, { 74, 20 });
        EXPECT_EQ(IECroppedRect(effect, { 90, 60 }), QRect(25, 5, 50, 30));
        Choose(form, "Proportions", "1 : 1");
        EXPECT_EQ(IECroppedRect(effect, { 90, 60 }), QRect(35, 5, 30, 30));
        Drag(form, { 50, 20 }, { 45, 25 });
        Choose(form, "Proportions", "3 : 2"); // again of the frame that was drawn
        EXPECT_EQ(IECroppedRect(effect, { 90, 60 }), QRect(22, 10, 45, 30));

        form.ShowPage(peResize);
        Choose(form, "Unit", "Pixels");
        EXPECT_EQ(IEResizedSize(effect, { 90, 60 }), QSize(45, 30));
        Control(form, "Width").SetValue(200);
        EXPECT_EQ(IEResizedSize(effect, { 90, 60 }), QSize(200, 133));

        form.ShowPage(peFFT);
        EXPECT_TRUE(QTest::qWaitFor([&] { return Control<TPreviewPane>(form, "SourcePane").isEnabled(); }, 60000));
        Drag(form, { 20, 20 }, { 30, 30 });
        Drag(form, { 90, 90 }, { 100, 100 }, Qt::ShiftModifier);
        const TIEMask zone = IEFrequencyZone(effect, { 90, 60 });
        EXPECT_TRUE(zone.GetPixel(25, 25) && zone.GetPixel(95, 95) && !zone.GetPixel(60, 60));
        form.reject();
    });
}

TEST_F(PreviewsDialog, AFailingEffectCannotBeConfirmed)
{
    Proc.IPDialogParams().SetAsString("ENH/1/1/20/25/5/0/80");
    EXPECT_FALSE(Run(peAutoEnhance, [](TfPreviews& form) {
        form.accept();
        EXPECT_TRUE(QTest::qWaitFor([&] { return form.Renderer().State() == TPreviewRenderer::Failed; }, 60000));
        EXPECT_TRUE(form.isVisible());
        form.reject();
    }));
}

TEST_F(PreviewsDialog, FillsAChainThatTheViewShows)
{
    View.resize(90, 60);
    View.show();
    View.CurrentBitmap().SetEffectsChain_Enabled(true);
    TIEImageEffectsList& chain = View.CurrentBitmap().EffectsChain();
    User = [](TfPreviews& form) {
        Control(form, "Red").SetValue(80);
        form.accept();
    };
    EXPECT_EQ(chain.Add(TPreviewEffects(peRGB)), 0);
    View.Picture();
    EXPECT_EQ(chain.Item(0).RGB_R, 80);
    EXPECT_TRUE(SamePicture(View.CurrentBitmap(), With(chain.Item(0))));

    chain.Add("ENH/1/1/20/25/5/0/80"); // its gamma is refused
    EXPECT_NO_THROW(View.Picture());
    EXPECT_ANY_THROW(chain.Apply());
    EXPECT_FALSE(Proc.CanUndo());
}

TEST_F(PreviewsDialog, OneChannelHasFewerPagesAndChangesAlone)
{
    View.SetVisibleChannel(ievcRed);
    EXPECT_THROW(Run(peRotate, {}), EIEException);
    Proc.IPDialogParams().Operation = peContrast;
    Proc.IPDialogParams().Contrast_Brightness = 20;
    EXPECT_TRUE(Run({}, [](TfPreviews& form) {
        const auto* pages = form.findChild<QListWidget*>();
        EXPECT_EQ(pages->findItems("Levels", Qt::MatchExactly).size(), 1);
        EXPECT_TRUE(pages->findItems("Adjust RGB", Qt::MatchExactly).isEmpty());
        form.accept();
    }));
    TIEBitmap expected = Picture;
    TZidarUdProc(expected).IntensityRGBAll(20, 0, 0);
    EXPECT_TRUE(SamePicture(View.CurrentBitmap(), expected));
}
