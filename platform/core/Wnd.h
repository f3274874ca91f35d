#pragma once

// A window, for code that only hands it on as the parent of another and links no window library.
class QWidget;
using CWnd = QWidget;
