#pragma once

#include <memory>

class QApplication;

/// Makes the application. Where there is no display, Qt would abort with a long story: `giveUp` is called instead, and
/// the process ends with the status that it returns.
std::unique_ptr<QApplication> ConnectToDisplay(int& count, char** arguments, int (*giveUp)());
