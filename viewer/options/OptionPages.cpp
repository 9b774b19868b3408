// What stands on the pages of the options window.
#include "viewer/options/ViewerOptions.h"

#include "suite/application/Styles.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QFileDialog>
#include <QFontDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>

void TViewerOptions::MakeGeneralPage()
{
    TOptions& options = Options();
    AddPage(tr("Startup && General").replace("&&", "&"), "preferences-system");
    QVBoxLayout* start = AddGroup(tr("Start in:"));
    AddRadio(start, "StartinPreview", tr("Preview Mode"), options.StartinPreview);
    AddRadio(start, "StartinThumbview", tr("Thumbview Mode"), options.StartinThumbview);
    AddRadio(start, "StartInExpandedView", tr("Expanded View"), options.StartInExpandedView);
    QVBoxLayout* image = AddGroup(tr("Mode when Starting with Image:"));
    AddRadio(image, "MainWindowWhenStartingWithImage", tr("Main Window"), options.MainWindowWhenStartingWithImage);
    AddRadio(image, "FullScreenandExitViewerWhenStartingWithImage", tr("Full Screen and Exit Viewer"),
        options.FullScreenandExitViewerWhenStartingWithImage);
    QVBoxLayout* folder = AddGroup(tr("Start Folder"));
    auto* save = new QPushButton(tr("&Ok and Save"));
    save->setObjectName("OkandSave");
    QAbstractButton* selected =
        AddRadio(folder, "ResetStartupTo", tr("Starts in to Selected Folder"), options.ResetStartupTo);
    folder->addWidget(save, 0, Qt::AlignLeft);
    AddRadio(folder, "LastVisitedFolder", tr("Starts in to Last Visited Folder"), options.LastVisitedFolder);
    save->setEnabled(false);
    connect(selected, &QAbstractButton::toggled, save, &QWidget::setEnabled);
    connect(save, &QPushButton::clicked, this, &TViewerOptions::SaveStartFolder);
    QVBoxLayout* window = AddGroup(tr("Window"));
    AddCheck(window, "LaunchAsMaximized", tr("Launch as Maximized"), options.LaunchAsMaximized);
    AddCheck(window, "RememberPreviewThumbviewSize", tr("Remember Preview/Thumbview Size"),
        options.RememberPreviewThumbviewSize);
    AddCheck(
        window, "UseColorManagementSystem", tr("Use Color Management System (CMS)"), options.UseColorManagementSystem);
}

void TViewerOptions::MakeListPage()
{
    TOptions& options = Options();
    AddPage(tr("File List and Folder"), "folder");
    AddList(AddForm(AddGroup(tr("Folders"))), "RootFolder", tr("Root Folder:"), { tr("Desktop"), tr("Drives") },
        options.RootFolder);
    QVBoxLayout* list = AddGroup(tr("File List View Only"));
    AddCheck(list, "HotTrackForFileListAndFolder", tr("Hot Track"), options.HotTrackForFileListAndFolder);
    AddCheck(list, "AutoFitColumnsForFileList", tr("AutoFit Columns"), options.AutoFitColumnsForFileList);
    QVBoxLayout* objects = AddGroup(tr("File Objects"));
    AddCheck(objects, "FolderObject", tr("Folders"), options.FolderObject);
    AddCheck(objects, "NonFolderObject", tr("Non-Folders"), options.NonFolderObject);
    AddCheck(objects, "HiddenObject", tr("Hidden"), options.HiddenObject);
    QVBoxLayout* history = AddGroup(tr("MRU and Shell History"));
    AddCheck(history, "SaveMappedDrivePaths", tr("Save Mapped Drive Paths"), options.SaveMappedDrivePaths);
    AddCheck(history, "SaveNetworkPaths", tr("Save Network Paths"), options.SaveNetworkPaths);
    AddCheck(history, "SaveRemovableDrivePaths", tr("Save Removable Drive Paths"), options.SaveRemovableDrivePaths);
}

void TViewerOptions::MakeFontPage()
{
    TOptions& options = Options();
    AddPage(tr("Font"), "preferences-desktop-font");
    QFormLayout* heights = AddForm(AddGroup(tr("Node Height")));
    AddHeight(heights, "FolderNodeHeightEdit", tr("Folder View"), options.FolderNodeHeight);
    AddHeight(heights, "FileListNodeHeightEdit", tr("File List View"), options.FileListNodeHeight);
    AddHeight(heights, "FolderDropdownNodeHeightEdit", tr("Folder Dropdown View"), options.FolderDropdownNodeHeight);

    QFormLayout* font = AddForm(AddGroup(tr("Font && Size")));
    auto* select = new QPushButton;
    select->setObjectName("SelectFontButton");
    auto* standard = new QPushButton(tr("Default Font"));
    standard->setObjectName("DefaultFontButton");
    font->addRow(tr("Select Font"), select);
    font->addRow({}, standard);
    const auto show = [select, &options] {
        const QFont usual;
        select->setText(QStringLiteral("%1, %2").arg(options.FontName.isEmpty() ? usual.family() : options.FontName,
            options.FontSize.isEmpty() ? QString::number(usual.pointSize()) : options.FontSize));
    };
    fShow.emplace_back(show);
    connect(select, &QPushButton::clicked, this, [this, &options, show] {
        QFont present;
        if (!options.FontName.isEmpty())
            present.setFamily(options.FontName);
        if (const int size = options.FontSize.toInt(); size > 0)
            present.setPointSize(size);
        bool chosen = false;
        const QFont font = QFontDialog::getFont(&chosen, present, this);
        if (!chosen)
            return;
        options.FontName = font.family();
        options.FontSize = QString::number(font.pointSize());
        show();
        Q_EMIT Changed();
    });
    connect(standard, &QPushButton::clicked, this, [this, &options, show] {
        options.FontName.clear();
        options.FontSize.clear();
        show();
        Q_EMIT Changed();
    });
}

void TViewerOptions::MakeThumbviewPage()
{
    TOptions& options = Options();
    AddPage(tr("Thumbview"), "view-list-icons");
    QFormLayout* size = AddForm(AddGroup(tr("Thumbnail Size")));
    AddSlider(size, "ThumbWidth", tr("Width"), 6, 60, 10, options.ThumbWidth);
    AddSlider(size, "ThumbHeight", tr("Height"), 6, 60, 10, options.ThumbHeight);
    AddSlider(size, "ThumbBorderSize", tr("Border Size"), 2, 10, 1, options.ThumbBorderSize);
    QVBoxLayout* group = AddGroup(tr("Thumbnails"));
    const std::tuple<const char*, QString, bool*> checks[] = {
        { "LoadAllThumbnailsAtOnce", tr("Load All Thumbnails at Once"), &options.LoadAllThumbnailsAtOnce },
        { "ShowDetailedHint", tr("Show Detailed Hint"), &options.ShowDetailedHint },
        { "UseShellExtraction", tr("Use ShellExtraction"), &options.UseShellExtraction },
        { "UseSubsampling", tr("Use SubSampling"), &options.UseSubsampling },
        { "HideCaptions", tr("Hide Captions"), &options.HideCaptions },
        { "UseExifExtraction", tr("Use EXIF Extraction"), &options.UseExifExtraction },
        { "UseExifOrientation", tr("Use EXIF Orientation"), &options.UseExifOrientation },
        { "UseStretch", tr("Use Stretch"), &options.UseStretch },
        { "HotTrackForThumbview", tr("Hot Track"), &options.HotTrackForThumbview },
        { "AlwaysShowHeader", tr("Always Show Header"), &options.AlwaysShowHeader },
    };
    for (const auto& [name, caption, option] : checks)
        AddCheck(group, name, caption, *option);
}

void TViewerOptions::MakeCachePage()
{
    TOptions& options = Options();
    AddPage(tr("Thumbview Cache"), "drive-harddisk");
    QVBoxLayout* use = AddGroup(tr("Thumbnail Cache"));
    QAbstractButton* load =
        AddCheck(use, "LoadTheThumbnailCache", tr("Load the Thumbnail Cache from Disk"), options.LoadTheThumbnailCache);
    QAbstractButton* save =
        AddCheck(use, "SaveTheThumbnailCache", tr("Save the Thumbnail Cache to Disk"), options.SaveTheThumbnailCache);
    AddCheck(use, "Compressed", tr("Compressed"), options.Compressed);

    QVBoxLayout* place = AddGroup(tr("Storage Type:"));
    AddRadio(place, "CentralFolder", tr("Central Folder"), options.CentralFolder);
    QAbstractButton* custom = AddRadio(place, "CustomFolder", tr("Custom Folder"), options.CustomFolder);
    auto* folder = new QWidget;
    auto* edit = new QLineEdit;
    edit->setObjectName("CustomFolderCache");
    auto* browse = new QPushButton(tr("Browse"));
    auto* row = new QHBoxLayout(folder);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(edit, 1);
    row->addWidget(browse);
    place->addWidget(folder);
    folder->setVisible(false);
    connect(custom, &QAbstractButton::toggled, folder, &QWidget::setVisible);
    fShow.emplace_back([edit, &options] { edit->setText(options.CustomFolderCache); });
    const auto choose = [this, edit, &options] {
        options.CustomFolderCache = edit->text();
        Q_EMIT Changed();
    };
    connect(edit, &QLineEdit::editingFinished, this, choose);
    connect(browse, &QPushButton::clicked, this, [this, edit, choose] {
        const QString chosen = QFileDialog::getExistingDirectory(this, tr("Custom Folder"), edit->text());
        if (chosen.isEmpty())
            return;
        edit->setText(chosen);
        choose();
    });

    auto* clear = new QPushButton(tr("Clear Cache"));
    auto* onOff = new QPushButton(tr("Cache On/Off"));
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(clear);
    buttons->addWidget(onOff);
    buttons->addStretch();
    fPage->addLayout(buttons);
    connect(clear, &QPushButton::clicked, this, &TViewerOptions::ClearCache);
    connect(onOff, &QPushButton::clicked, this, [load, save] {
        const bool on = !load->isChecked() && !save->isChecked();
        load->setChecked(on);
        save->setChecked(on);
    });
}

void TViewerOptions::MakeColorPage()
{
    TOptions& options = Options();
    AddPage(tr("Color"), "preferences-desktop-color");
    auto* style = new QComboBox;
    style->setObjectName("StyleComboBox");
    style->addItems(StyleNames());
    AddForm(AddGroup(tr("Style")))->addRow(tr("Style"), style);
    fShow.emplace_back([style, &options] { style->setCurrentIndex(options.Style); });
    connect(style, &QComboBox::activated, this, [this, &options](int index) {
        if (index == options.Style)
            return;
        options.Style = index;
        if (QMessageBox::question(this, tr("Style"), tr("Viewer restart required, close Viewer now?"),
                QMessageBox::Ok | QMessageBox::Cancel)
            == QMessageBox::Ok)
            Q_EMIT RestartRequired();
    });

    QVBoxLayout* group = AddGroup(tr("Colors"));
    QFormLayout* colors = AddForm(group);
    AddColor(colors, "TextColor", tr("Text"), options.TextColor);
    AddColor(colors, "HighlightFillColor", tr("Hilight"), options.HighlightFillColor);
    AddColor(colors, "PreviewBackgroundColor", tr("Preview Background Color:"), options.PreviewBackgroundColor);
    AddColor(
        colors, "FullScreenBackgroundColor", tr("Full Screen Background Color:"), options.FullScreenBackgroundColor);
    AddColor(colors, "BackgroundColor", tr("Background Color:"), options.BackgroundColor);
    auto* defaults = new QPushButton(tr("Default Colors"));
    group->addWidget(defaults, 0, Qt::AlignLeft);
    connect(defaults, &QPushButton::clicked, this, [this, &options] {
        const TOptions usual;
        options.TextColor = usual.TextColor;
        options.HighlightFillColor = usual.HighlightFillColor;
        options.PreviewBackgroundColor = usual.PreviewBackgroundColor;
        options.FullScreenBackgroundColor = usual.FullScreenBackgroundColor;
        options.BackgroundColor = usual.BackgroundColor;
        ShowAll();
        Q_EMIT Changed();
    });
    group->parentWidget()->setEnabled(StyleFollowsDesktop()); // the other styles set these colours
}

void TViewerOptions::MakePicturePage(
    const QString& title, const char* icon, const QString& suffix, TPictureOptionItems& items)
{
    AddPage(title, icon);
    QVBoxLayout* group = AddGroup(tr("Picture"));
    QFormLayout* lists = AddForm(group);
    AddList(lists, "ZoomFilter" + suffix, tr("Zoom Filter:"),
        { "None", "Triangle", "Hermite", "Bell", "BSpline", "Lanczos3", "Mitchell", "Nearest", "Linear", "FastLinear",
            "BiLinear", "BiCubic", "ProjectBW", "ProjectWB" },
        items.ZoomFilter);
    AddList(lists, "JpegScale" + suffix, tr("Size:"),
        { tr("Auto (calculates image size)"), tr("Full (full size image)"), tr("Half (1/2 of the full size)"),
            tr("Quarter (1/4 of the full size)"), tr("Eighth (1/8 of the full size)") },
        items.JpegScale);
    QStringList levels;
    for (const int level : QuickZoomLevels)
        levels += QString::number(level);
    AddList(lists, "QuickZoomLevel" + suffix, tr("Quick Zoom At:"), levels, items.QuickZoomLevel);
    AddList(lists, "MouseWheel" + suffix, tr("Mouse Wheel:"), { tr("Zoom"), tr("Next / Previous Image") },
        items.MouseWheel);
    AddList(lists, "MouseInteract" + suffix, tr("Mouse Interact:"),
        { tr("Scroll"), tr("Quick Zoom"), tr("Selection Zoom") }, items.MouseInteract);
    const std::tuple<const char*, QString, bool*> checks[] = {
        { "DelayedFiltering", tr("Delayed Filtering"), &items.DelayedFiltering },
        { "SmoothScroll", tr("Smooth Scroll"), &items.SmoothScroll },
        { "RotatebyEXIFOrientation", tr("Rotate by EXIF Orientation"), &items.RotatebyEXIFOrientation },
        { "AutoFitSmallImages", tr("Auto Fit Small Images"), &items.AutoFitSmallImages },
        { "CenterImagewithQuickZoom", tr("Center Image with Quick Zoom"), &items.CenterImagewithQuickZoom },
    };
    for (const auto& [name, caption, option] : checks)
        AddCheck(group, (name + suffix).toUtf8().constData(), caption, *option);
}

void TViewerOptions::MakeFullScreenModes()
{
    TOptions& options = Options();
    QVBoxLayout* group = AddGroup(tr("Change Mode In Startup To:"));
    AddRadio(group, "ShrinkToFit", tr("Shrink To Fit"), options.ShrinkToFit);
    AddRadio(group, "OriginalSize", tr("Original Size"), options.OriginalSize);
    AddCheck(group, "FullScreenView", tr("Full Screen View"), options.FullScreenView);
}
