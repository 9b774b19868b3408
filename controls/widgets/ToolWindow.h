// A tool window of a main window: it floats above it, or is docked at its left or right side. It is that window's
// child, so it takes input also while that one blocks all others.
#pragma once

#include <QDockWidget>
#include <QPointer>

class QMainWindow;

class TToolWindow : public QDockWidget
{
    Q_OBJECT
public:
    TToolWindow(QMainWindow& owner, const QString& caption); // hidden; give it its content with setWidget

    // Dockable, it comes docked (at `side`, or where the user left it) and can be dragged off or to the other side.
    // Else it floats, where the user left it at that side. The keys stay with the owner.
    void Show(bool dockable, Qt::DockWidgetArea side);
    bool IsShown() const { return !isHidden(); }
    // For Esc in the owner, which closes what floats above it first. Null: nothing does.
    static TToolWindow* FloatingAbove(const QWidget& owner);

    int DockWidth = 350; // alone at its side; two that are docked there take the greater one

Q_SIGNALS:
    void Closed();

protected:
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override; // Esc closes it while it floats

private:
    void Dock(Qt::DockWidgetArea side);
    void Float(Qt::DockWidgetArea side);
    TToolWindow* Neighbour(); // docked at the same side

    QMainWindow& fOwner;
    QPointer<QWidget> fFocusedBefore;
    Qt::DockWidgetArea fSide = Qt::NoDockWidgetArea; // over which it floated last
    QRect fPlace; // there, with the frame around its top left corner
};
