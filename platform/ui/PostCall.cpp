/*
 * Queues a call for the receiver's event loop, with a mutex that orders the poster's work before
 * the call.
 */
#include "platform/ui/PostCall.h"

#include <QObject>

#include <mutex>

void PostCall(QObject* receiver, std::function<void()> call) {
    static std::mutex posting;
    const std::lock_guard lock(posting);
    // The lock is released before the call, which may itself post.
    auto receive = [call = std::move(call)] {
        { const std::lock_guard afterThePoster(posting); }
        call();
    };
    QMetaObject::invokeMethod(receiver, std::move(receive), Qt::QueuedConnection);
}
