// A new message in the user's mail program: through xdg-email, else through the desktop portal.
#pragma once

#include <QStringList>

#include <functional>

class QObject;

struct TMailMessage
{
    QStringList Files; // absolute paths
    QString RecipientAddress = {};
    QString Subject = {};
    QString Body = {};
};

// Returns at once. `failed` runs when no mail program takes it, as long as `context` lives.
void ComposeMail(const TMailMessage& message, QObject* context, const std::function<void()>& failed);
