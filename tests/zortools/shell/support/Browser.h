#pragma once

#include <QDesktopServices>
#include <QObject>
#include <QUrl>

#include <string>
#include <vector>

/// Notes the pages that are opened while it lives, in the place of the desktop's browser.
class CBrowser : public QObject {
    Q_OBJECT
public:
    CBrowser() { QDesktopServices::setUrlHandler("https", this, "Open"); }
    ~CBrowser() override { QDesktopServices::unsetUrlHandler("https"); }

    Q_SLOT void Open(const QUrl& page) { opened.push_back(page.toString().toStdString()); }

    std::vector<std::string> opened;
};
