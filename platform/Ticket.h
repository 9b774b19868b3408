// The order of what keys and clicks have asked for, where that is done to files beside the windows. Whoever is going to
// write to files takes a ticket for them at once, and so does who needs what was written. Each waits on its worker:
//
//     fWork.Start([ticket = TTicket(files)](TWorker&) { ticket.Wait(); WriteMarks(); });
//
// A folder stands for all that is in it, unless it is only moved.
#pragma once

#include <QList>
#include <QStringList>

#include <cstdint>
#include <memory>

class TWorker;
struct TFile;

class TTicket
{
public:
    enum TUse : uint8_t {
        Writes,
        Reads, // nobody waits for it
        Moves // within a volume: what is still being done in a folder goes on there, but for clouds and shares
    };

    // The disk isn't asked: who hands on what a list knows of its files finds them also when others rename them.
    explicit TTicket(const QList<TFile>& files, TUse use = Writes);
    explicit TTicket(const QStringList& paths, TUse use = Writes);

    // Until all have gone that were taken before for one of these files, or `stops` is stopped.
    void Wait(const TWorker* stops = nullptr) const;

private:
    std::shared_ptr<struct TPlaceInOrder> fPlace; // it goes with the last copy
};
