// An XMP packet as a tree of its nodes, above its text.
#pragma once

#include <QSplitter>

class QLabel;
class QPlainTextEdit;
class QTreeWidget;

class TXmpPage : public QSplitter
{
public:
    TXmpPage();

    void ReadXMPInfo(const QByteArray& packet);
    QStringList TreeLines() const; // a tab for each level

private:
    QString XMLToTreeview(const QString& xml); // answers what is wrong with it

    QTreeWidget* fTree;
    QPlainTextEdit* fXMPRichEdit;
    QLabel* fNote;
};
