// By these lists the programs of a user know what each other's copies and moves have still to take. They lie in the
// runtime folder; where that can't be used, nobody is told. Each is there whole and locked at once, grows while its
// command runs, and goes with it. What a killed program has left is removed by the next one that looks.
#pragma once

#include <QByteArray>
#include <QFile>

#include <chrono>
#include <map>

class TListToCome // of one command
{
public:
    TListToCome() = default;
    ~TListToCome() { Remove(); }
    TListToCome(const TListToCome&) = delete;
    TListToCome& operator=(const TListToCome&) = delete;

    enum TState : char { ToCome = '+', Taken = '-' };
    void Add(const QByteArray& path, TState state);
    void Write(); // what was added since, for others to read
    void Remove();

private:
    int Create();
    bool WriteAdded(int file);

    QByteArray fName, fAdded;
    int fFile = -1;
};

class TListsOfOthers // of other programs, as one command sees them: it reads each once, and then what is new
{
public:
    [[nodiscard]] bool Need(const QByteArray& path); // it, the folder that it is in, or something in it

private:
    struct TList
    {
        explicit TList(const QByteArray& name);
        bool Needs(const QByteArray& path) const;
        void ReadOn();

        QFile File;
        QByteArray Rest; // of a path that is still being written
        std::map<QByteArray, bool> Needed; // false: it was taken
    };

    void Find();

    std::map<QByteArray, TList> fLists;
    std::chrono::nanoseconds fLooked { 0 }; // for new ones, since 1970
};
