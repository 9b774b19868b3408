// The order of what keys and clicks have asked for, where that is done to files beside the windows. Whoever is going to
// write to files takes a ticket for them at once, and so does who needs what was written. Each waits on its worker:
//
//     fWork.Start([ticket = TTicket(files)](TWorker&) { ticket.Wait(); WriteMarks(); });
#pragma once

#include <QStringList>

#include <memory>

class TTicket
{
public:
    explicit TTicket(const QStringList& files);

    void Wait() const; // until all have gone that were taken before for one of these files

private:
    std::shared_ptr<const struct TPlaceInOrder> fPlace; // it goes with the last copy
};
