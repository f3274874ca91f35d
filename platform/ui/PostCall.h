#pragma once

#include <functional>

class QObject;

/// From any thread: has the event loop of the receiver's thread make the call, unless the receiver is gone by then.
/// Calls between threads go this way, since the thread sanitizer does not see the order that Qt's own queue gives.
void PostCall(QObject* receiver, std::function<void()> call);
