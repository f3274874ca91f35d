#pragma once

#include "platform/core/VirtualKeys.h"

#include <QtCore/qnamespace.h>

class QKeyEvent;

// From Qt's keys to the virtual keys that we store.

/// 0 for a key that has no number.
unsigned ToVirtualKey(QKeyCombination key);
/// Also knows the row of digits where the keyboard's layout or Shift gives it other characters.
unsigned ToVirtualKey(const QKeyEvent& event);
/// `KEY_SHIFT`, `KEY_CONTROL` and `KEY_ALT`.
unsigned ToKeyFlags(Qt::KeyboardModifiers modifiers);
