/*
 * Shows the borrowed paths in a list and appends the selected ones to the caller's array.
 * BuildDialog has to create the list before InitData fills it and SaveData reads the selection.
 */
#include "zortools/ui/controls/MultipleFilesDialog.h"

#include "platform/ui/QtText.h"
#include "zortools/ui/dialogs/Texts.h"

#include <QListWidget>

void CMultipleFilesDialog::SetFiles(CStringArray* chosen, const CStringArray* files, const CString& preselected) {
    m_chosen = chosen;
    m_files = files;
    m_preselected = preselected;
}

void CMultipleFilesDialog::BuildDialog(CDialogBuilder& b) {
    b.Title(kSelectFilesText).Paragraph(kSeveralFilesText);
    b.Row().List(kList).MinSize(60, 12).As(m_list);
    b.Row().Button(kSelectAll, kSelectAllText).Button(kUnselectAll, kUnselectAllText);
    b.Ok(kSelectOkText).Cancel();
    // Needed for picking several rows, and for selectAll, which does nothing in a list with single
    // selection.
    m_list->setSelectionMode(QListWidget::ExtendedSelection);
}

void CMultipleFilesDialog::InitData(CCustomData&) {
    m_list->clear();
    int preselected = -1;
    for (const CString& file : *m_files) {
        // The count before adding is the index of the new row; among equal paths, the last one
        // wins.
        if (file == m_preselected) preselected = m_list->count();
        m_list->addItem(ToQString(file));
    }
    // setCurrentRow also selects its row, so the preselected file starts out as the sole choice.
    preselected < 0 ? m_list->selectAll() : m_list->setCurrentRow(preselected);
}

void CMultipleFilesDialog::SaveData(CCustomData&) {
    for (int i = 0; i < m_list->count(); i++)
        if (m_list->item(i)->isSelected()) m_chosen->push_back(FromQString(m_list->item(i)->text()));
}

void CMultipleFilesDialog::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    if (ctrlId == kSelectAll) m_list->selectAll();
    if (ctrlId == kUnselectAll) m_list->clearSelection();
    CZorDialog::OnCommand(ctrlId, notifyCode);
}
