// The life of a program with windows: single instance, portable settings in, style, form, portable settings out.
//
//     int main(int argc, char* argv[])
//     {
//         return RunProgram<TSearchFilesForm>(argc, argv, { .Name = "Search", .Title = "Search", ... });
//     }
#pragma once

#include <QMainWindow>

#include <functional>
#include <memory>

// When the switch "/portable" counts.
enum TPortableRule : uint8_t { prNever, prOnlyArgument, prFirstArgument };

struct TProgram
{
    QString Name; // of its file
    QString Title; // ends the captions of its windows
    QString InstanceName;
    std::function<int()> Style; // the first to read settings
    TPortableRule Portable = prOnlyArgument;
    QString MultiSwitch = {}; // as the first argument, it allows a further instance
    std::function<void(const QStringList& arguments)> Prepare = {}; // starts what can go on while the form is made
    bool PlacesWindows = false; // on monitors of its choice, which only a client of X can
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

Q_SIGNALS:
    void Ended();

protected:
    virtual bool FormCloseQuery(); // this one asks while long work is running
    void closeEvent(QCloseEvent* event) override; // settings that can't be written are reported and hold nothing up
};

int RunProgram(int argc, char* argv[], const TProgram& program, const std::function<TProgramForm*()>& makeForm);

template <typename TForm> int RunProgram(int argc, char* argv[], const TProgram& program)
{
    return RunProgram(argc, argv, program, [] { return new TForm; });
}
