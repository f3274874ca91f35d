#include "3dzor/scene/3DZor.h"
#include "3dzor/viewer/3DZorUi.h"
#include "bitmapzor/commands/BitmapZorUi.h"
#include "bitmapzor/image/BitmapZor.h"
#include "engine/reduction/Ombrevax.h"
#include "engine/window/OmbrevaxUi.h"
#include "engine/window/common/MainMenu.h"
#include "engine/window/common/Pictures.h"
#include "frontends/desktop/LauncherDlg.h"
#include "frontends/desktop/Texts.h"
#include "platform/core/SafeFile.h"
#include "platform/core/Settings.h"
#include "platform/core/TextTable.h"
#include "platform/ui/Display.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/Windows.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/CustomThread.h"
#include "zortools/shell/update/OnlineUpgrade.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QApplication>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <semaphore.h>
#include <thread>

namespace {

enum EExitStatus { kDone = 0, kNoDisplay = 1, kWrongUsage = 2 };

void Print(unsigned text, FILE* stream) { std::fputs(ToUtf8(LoadStringW(text) + L"\n").c_str(), stream); }

int TellOfNoDisplay() {
    Print(TEXT_NO_DISPLAY, stderr);
    return kNoDisplay;
}

/// For an end without destructors that is no crash: the next start must not offer a report of the model.
void CleanUp() {
    SetCurrentOptimizedFile({});
    CSafeFile::AbandonAll();
    fileRemoveTmpFolder(); // with the pictures from within models
}

/// Ctrl+C and a logout end the program at once.
void CleanUpWhenStopped() {
    static std::atomic<int> received;
    static sem_t stopped;
    sem_init(&stopped, 0, 0);
    std::thread([] {
        while (sem_wait(&stopped) != 0) {
        }
        CleanUp();
        std::raise(received);
    }).detach();

    const auto onStop = [](int signal) {
        std::signal(signal, SIG_DFL);
        received = signal;
        sem_post(&stopped);
    };
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        if (std::signal(signal, onStop) == SIG_IGN) std::signal(signal, SIG_IGN);

    // Qt says so, and then takes down what other threads still draw with: they could crash, or never let it end.
    static const QtMessageHandler usual =
        qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
            usual(type, context, text);
            if (!text.startsWith("The X11 connection broke") && !text.startsWith("The Wayland connection")) return;
            CleanUp();
            std::_Exit(kNoDisplay);
        });
}

void RunLauncher(const CStringArray& files) {
    QApplication::setApplicationName("Ombrevax");
    QApplication::setDesktopFileName("ombrevax-desktop");
    QApplication::setWindowIcon(LoadPicture(PICTURE_LOGO));
    QApplication::setQuitOnLastWindowClosed(false); // the launcher is hidden while a model is open
    ShowSplash(true);
    CLauncherDlg launcher;
    QObject::connect(&launcher, &CLauncherDlg::Closed, qApp, &QApplication::quit, Qt::QueuedConnection);
    launcher.show();
    QMetaObject::invokeMethod(
        &launcher, [&] { launcher.Open(files); }, Qt::QueuedConnection);
    QApplication::exec();
}

}

int main(int count, char** arguments) {
    CStringArray files;
    for (const std::string_view word : std::span(arguments, size_t(count)).subspan(1)) {
        if (word == "-us" || word == "-fr") {
            SetTextLanguage(word == "-fr" ? TextLanguage::French : TextLanguage::English);
        } else if (word.starts_with('-')) {
            const bool isAsked = word == "--help" || word == "-h";
            Print(TEXT_USAGE, isAsked ? stdout : stderr);
            return isAsked ? kDone : kWrongUsage;
        } else {
            files.Add(FromUtf8(word));
        }
    }
    std::signal(SIGXFSZ, SIG_IGN); // a file that may not grow on is an error to tell
    const std::unique_ptr<QApplication> application = ConnectToDisplay(count, arguments, TellOfNoDisplay);

    SetProfileName(L"Brindlex", L"Ombrevax");
    InitZorToolsUi();
    SetInternalProductName(L"Ombrevax");
    InitBitmapZor();
    InitBitmapZorUi();
    Init3DZor(0);
    Init3DZorUi();
    InitOmbrevax(0);
    InitOmbrevaxUi();
    InstallQtTranslations(); // the engine may have chosen English
    SetupOmbrevaxCrashHandler(true);
    CleanUpWhenStopped();
    OnlineCheckUpgrade(false, false);

    RunLauncher(files);

    CCustomThread::WaitEndOfThreads();
    SetupOmbrevaxCrashHandler(false);
    CloseOmbrevaxUi();
    CloseOmbrevax(0);
    Close3DZorUi();
    Close3DZor(0);
    CloseBitmapZorUi();
    CloseBitmapZor();
    CloseZorToolsUi();
    return kDone;
}
