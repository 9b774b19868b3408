// The life of a program with windows: portable mode, single instance, style, form.
//
//     int main(int argc, char* argv[])
//     {
//         return RunProgram<TSearchFilesForm>(argc, argv, { .Name = "Search", .Title = "Search", ... });
//     }
#pragma once

#include <QMainWindow>

#include <functional>
#include <memory>

class QSessionManager;

struct TProgram
{
    QString Name; // of its file
    QString Title; // ends the captions of its windows
    QString InstanceName;
    std::function<int()> Style; // the first to read settings
    bool PortableWithFurtherArguments = false; // else the switch must be the only one
    QString MultiSwitch = {}; // as the first argument, it allows a further instance
    std::function<void(const QStringList& arguments)> Prepare = {}; // starts what can go on while the form is made
};

// The window with which a program ends.
class TProgramForm : public QMainWindow
{
    Q_OBJECT
public:
    // Arguments are without the program itself, and files among them are absolute paths.
    virtual void Start(const QStringList& arguments) = 0; // shows the window
    virtual void OpenAgain(const QStringList& arguments); // of another start; this one only comes to the front

    // Into their stores, which are flushed afterwards. At the close, and at the end of the session.
    virtual void SaveSettings() { }

    // While the session can still be stopped. What it has been agreed to is not asked again when the session is over.
    void AskForSession(QSessionManager& session);
    void SessionOver() { fSessionOver = true; }
    virtual bool HasUnsavedWork() const; // which stops the session while an open dialog leaves no room to ask

Q_SIGNALS:
    void MustWait(); // for what lies beneath the close
    void Closing(bool on); // off: the user has thought better of it
    void Ended();

protected:
    bool IsClosing() const { return fClosing; } // or the user is asked
    virtual bool FormCloseQuery(); // this one asks while long work is running
    void closeEvent(QCloseEvent* event) override; // settings that can't be written are reported and hold nothing up

private:
    bool fClosing = false, fMayEnd = false, fSessionOver = false;
};

int RunProgram(int argc, char* argv[], const TProgram& program, const std::function<TProgramForm*()>& makeForm);

template <typename TForm> int RunProgram(int argc, char* argv[], const TProgram& program)
{
    return RunProgram(argc, argv, program, [] { return new TForm; });
}
