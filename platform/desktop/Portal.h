// Requests to the desktop portal (org.freedesktop.portal.*). Nothing here waits for it.
#pragma once

#include <QVariantMap>

#include <functional>

class QObject;

// `arguments` stand between the parent window and the options. `failed` runs when there is no such portal or it can't
// do the thing, but not when the user cancels, and only as long as `context` lives.
void AskPortal(const QString& portal, const QString& method, const QVariantList& arguments, QVariantMap options,
    QObject* context, const std::function<void()>& failed,
    const std::function<void(const QVariantMap& results)>& answered = {}); // else; without results after a cancel

// Tells the value of a setting of the desktop soon, and again whenever it changes; nothing where there is none.
void FollowPortalSetting(
    const QString& group, const QString& key, QObject* context, const std::function<void(const QVariant& value)>& told);
