#pragma once

#include "platform/core/TextTable.h"

#include <QFont>
#include <QPalette>
#include <QStringList>
#include <functional>
#include <memory>

class QWidget;

/// What is wrong with a window on screen: cut texts, and controls that are squeezed, have no accessible name, share
/// their key or that Tab does not reach.
QStringList FindLayoutFaults(QWidget& window);

/// The language, font size and colours of the windows that are made while it lives.
class CLook {
public:
    CLook(TextLanguage language, int points, bool dark = false);
    ~CLook();

private:
    TextLanguage m_language = GetTextLanguage();
    QFont m_font;
    QPalette m_palette;
};

/// Calls `run` in English and in French, at 9 and at 12 points (the last in the dark). It opens a window and hands it
/// to `check`, which fails the test on any layout fault, on every tab, and saves screenshots.
using WindowCheck = std::function<void(QWidget& window)>;
void CheckInEveryLook(const QString& name, const std::function<void(const WindowCheck& check)>& run);

/// The same for a window that needs nothing but to be made and shown.
void CheckDialog(const QString& name, const std::function<std::unique_ptr<QWidget>()>& make);
/// The same for a call that runs a modal window, which is cancelled after the check.
void CheckModalDialog(const QString& name, const std::function<void()>& run);
