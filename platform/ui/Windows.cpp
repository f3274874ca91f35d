/*
 * Sizes windows to their layouts, wraps tall content, loads Qt's translations and runs modal
 * dialogs. FitToContents has ActivateLayouts settle the nested layouts before it asks for sizes,
 * and RunModal holds a CFocusKeeper while the dialog runs.
 */
#include "platform/ui/Windows.h"

#include "platform/core/TextTable.h"

#include <QApplication>
#include <QDialog>
#include <QLayout>
#include <QLibraryInfo>
#include <QScopeGuard>
#include <QScreen>
#include <QScrollArea>
#include <QTranslator>

void ActivateLayouts(QWidget& widget) {
    // A layout adds up the hints of its children, so theirs must be fresh first. Child windows are
    // not part of it.
    for (QWidget* child : widget.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (!child->isWindow()) ActivateLayouts(*child);
    if (QLayout* layout = widget.layout()) {
        layout->invalidate();
        layout->activate();
    }
}

void FitToContents(QWidget& window) {
    window.ensurePolished();
    ActivateLayouts(window);
    const QLayout* layout = window.layout();
    if (!layout) return;
    QSize size = layout->totalSizeHint().expandedTo(window.minimumSize());
    if (window.isVisible()) size.setWidth(std::max(window.width(), layout->totalMinimumSize().width()));
    // Must follow the choice of width, since wrapped text needs more lines in a narrower window.
    if (layout->hasHeightForWidth()) size.setHeight(layout->totalHeightForWidth(size.width()));
    window.resize(size);
}

QWidget* MakeScrollArea(QWidget* contents) {
    auto* area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(contents);
    return area;
}

void InstallQtTranslations() {
    static QPointer<QTranslator> translator;
    // Deleting a translator also removes it from the application and nulls the guarded pointer, so
    // returning early for another language leaves none installed.
    delete translator;
    if (GetTextLanguage() != TextLanguage::French) return;
    translator = new QTranslator(qApp);
    if (translator->load("qtbase_fr", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QApplication::installTranslator(translator);
}

CFocusKeeper::CFocusKeeper() : m_active(QApplication::activeWindow()), m_focus(QApplication::focusWidget()) {}

CFocusKeeper::~CFocusKeeper() {
    // The guarded pointers are null if the widgets were deleted in the meantime.
    if (m_active && m_active->isVisible()) m_active->activateWindow();
    if (m_focus && m_focus->isVisible()) m_focus->setFocus();
}

int RunModal(QDialog& dialog) {
    const CFocusKeeper focus;
    const QSize largest = dialog.screen()->availableSize() * 0.95; // and a frame around
    if (const QSize size = dialog.size().boundedTo(largest); size != dialog.size()) dialog.resize(size);
    if (!QGuiApplication::overrideCursor()) return dialog.exec();
    // Lies on top of the caller's cursor, which shows again once the guard has removed this one.
    QGuiApplication::setOverrideCursor(Qt::ArrowCursor);
    const QScopeGuard restore(&QGuiApplication::restoreOverrideCursor);
    return dialog.exec();
}
