/*
 * Keeps a dialog's controls and its record in step. A change enters through DialogChange, which
 * runs the callbacks and then VerifyData: the controls are read, and if the values are valid they
 * are written back. ExchangeData serves both directions, and m_gettingData tells it which.
 * InvalidParams breaks off a cycle by throwing Refusal, which Attempt turns into false. StartUp
 * has to come before any exchange, since m_created guards both directions, and m_state stops the
 * controls from being read while they are being filled.
 */
#include "zortools/ui/dialogs/DefaultDlg.h"

#include "zortools/foundation/threads/Progress.h"
#include "zortools/ui/controls/SeparatorCtrl.h"
#include "zortools/ui/dialogs/DialogParts.h"
#include "zortools/ui/dialogs/MessageWindow.h"
#include "zortools/ui/dialogs/Texts.h"
#include "zortools/ui/drawing/Screens.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr uint32_t kLeft = "DGXP"_4cc, kTop = "DGYP"_4cc;

/// Ends the change cycle once the user knows which value is wrong.
struct Refusal {};

}

CDefaultDlg::CDefaultDlg() : m_listener(std::make_unique<CListener>(*this)), m_layout(std::make_unique<Layout>()) {}

CDefaultDlg::~CDefaultDlg() = default;

void CDefaultDlg::SetDialog(QWidget* dialog, CCustomData* data) {
    m_dialog = dialog;
    // The record is not copied, so it must outlive its use here. Without one the dialog works on
    // its own.
    m_data = data ? data : &m_ownData;
}

void CDefaultDlg::BuildControls() {
    // A layout is the sign that the controls exist, so a sheet can build a page to measure it and
    // StartUp does not build it again.
    if (m_dialog->layout()) return;
    CDialogBuilder builder(*m_dialog, [] { return new CSeparatorCtrl; });
    BuildDialog(builder);
}

void CDefaultDlg::StartUp() {
    if (m_created) return;
    BuildControls();
    // Both are set before OnInitDialog: without m_created nothing would be written to the
    // controls, and without this state the unfilled controls would be read into the record.
    m_state = initialising;
    m_created = true;
    OnInitDialog();
    if (m_dialog->size() == m_layout->fitted) Refit(); // unless the dialog chose a size
}

void CDefaultDlg::OnInitDialog() {
    MarkAsHost(m_dialog);
    m_dialog->installEventFilter(m_listener.get());
    for (QComboBox* combo : m_dialog->findChildren<QComboBox*>()) ComboSetDefaultHeight(GetControlId(combo));
    for (QWidget* control : GetControls(m_dialog)) WatchControl(control);
    ReinitDialog(*m_data);
    // The size is fitted after the controls have their values, since these can change the room
    // they need.
    Refit();
    InitDialogPosition();
    SetFlags(DLG_STARTED, true);
}

void CDefaultDlg::ShutDown() {
    if (!m_created) return;
    // The position is read while the dialog may still be visible; a hidden one keeps the position
    // saved earlier.
    SaveDialogPosition();
    m_created = false;
    SetFlags(DLG_STARTED, false);
    // Work queued by Post is delivered to the listener, so this drops a focus change or an end
    // that has not run yet.
    QCoreApplication::removePostedEvents(m_listener.get());
}

void CDefaultDlg::WatchControl(QWidget* control) { m_listener->Watch(control); }

void CDefaultDlg::InitDialogPosition() {
    int x, y;
    if (!m_dialog->isWindow() || !m_data->GetInt(kLeft, x) || !m_data->GetInt(kTop, y)) return;
    SetWindowInDisplay(m_dialog, x, y, 0);
    m_dialog->move(x, y);
}

void CDefaultDlg::SaveDialogPosition() {
    if (!m_dialog->isWindow() || !m_dialog->isVisible()) return;
    m_data->SetInt(kLeft, m_dialog->x());
    m_data->SetInt(kTop, m_dialog->y());
}

bool CDefaultDlg::Attempt(const std::function<bool()>& work) {
    try {
        return work();
    } catch (const Refusal&) {
    } catch (const std::exception& failure) {
        qWarning("A dialog could not follow a change: %s", failure.what());
    }
    return false;
}

bool CDefaultDlg::DialogChange(unsigned ctrlId, bool fromControl, unsigned notifyCode) {
    m_changeFromControl = fromControl;
    const CPopValue changing(m_changeDepth);
    return Attempt([&] {
        // The loop runs over a copy, so a callback may add another without upsetting it; the new
        // one is called from the next change on.
        for (const auto& [callback, userData] : std::vector(m_callbacks)) callback(ctrlId, notifyCode, userData);
        return VerifyData(ctrlId, notifyCode);
    });
}

bool CDefaultDlg::VerifyData(unsigned ctrlId, unsigned notifyCode) {
    GetDataFromDialog();
    // An invalid value ends the cycle before the controls are written, which keeps what the user
    // typed.
    if (!m_paramsValid) return false;
    SetDataToDialog();
    return true;
}

void CDefaultDlg::SetDataToDialog() {
    if (!m_created) return;
    const CPopValue changing(m_changeDepth);
    m_gettingData = false;
    ExchangeData();
}

void CDefaultDlg::GetDataFromDialog() {
    // While initialising, the record is the source and the controls may still hold old values.
    if (!m_created || m_state == initialising) return;
    m_paramsValid = true;
    m_gettingData = true;
    ExchangeData();
}

void CDefaultDlg::ReinitDialog(const CCustomData& data) {
    // The dialog's own record may be passed in and is then not copied. Before StartUp, replacing
    // the record is all that happens.
    if (&data != m_data) *m_data = data;
    if (!m_created) return;
    m_state = initialising;
    m_paramsValid = true; // what was typed is replaced
    {
        const CPopValue changing(m_changeDepth);
        InitData(*m_data);
    }
    // In this state the reading half returns at once, so the cycle only writes the record to the
    // controls.
    DialogChange(0, false, 0);
    m_state = idle;
}

bool CDefaultDlg::ValidateDialog(bool save, CCustomData* data) {
    // This state makes InvalidParams speak up even when it is not forced; during ordinary changes
    // it only marks the values as invalid.
    m_state = validating;
    const bool valid = DialogChange(IDOK, false, 0);
    m_state = idle;
    if (valid && save) SaveData(data ? *data : *m_data);
    return valid;
}

void CDefaultDlg::AddVerifyDataCallback(VerifyCallback callback, void* userData) {
    // The same function with other user data counts as a separate entry.
    if (!std::ranges::count(m_callbacks, std::pair(callback, userData))) m_callbacks.emplace_back(callback, userData);
}

void CDefaultDlg::InvalidParams(unsigned ctrlId, unsigned msgId, bool force) {
    // Only the first invalid value of a cycle is reported; GetDataFromDialog sets the flag again
    // for the next one.
    const bool first = std::exchange(m_paramsValid, false);
    if (!first || !(force || IsValidating())) return;
    const CPopValue changing(m_changeDepth); // the box takes the focus
    if (msgId != MSG_NONE)
        ShowMessageWindow({{}, UiText(msgId ? msgId : kInvalidParametersText), MB_OK | MB_ICONWARNING}, m_dialog);
    if (QWidget* control = GetDlgItem(ctrlId)) {
        // Every section around the control is opened, as a control hidden in a closed one could
        // not take the focus.
        for (QWidget* outer = control; outer != m_dialog; outer = outer->parentWidget())
            if (auto* section = qobject_cast<CSection*>(outer)) section->SetToggle(true);
        control->setFocus();
        auto* edit = qobject_cast<QLineEdit*>(control);
        if (edit && edit->isEnabled() && !edit->isReadOnly()) edit->selectAll();
    }
    // Calls have to run inside Attempt, which catches this.
    throw Refusal();
}

void CDefaultDlg::Report(unsigned ctrlId, unsigned notifyCode) {
    if (!m_created) return;
    // Keeps a refusal or failure from passing through Qt's event handling, which exceptions must
    // not cross.
    Attempt([&] {
        OnCommand(ctrlId, notifyCode);
        return true;
    });
}

void CDefaultDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    if (!GetDlgItem(ctrlId)) return;
    if (ctrlId == IDOK && notifyCode == BN_CLICKED) {
        if (ValidateDialog(true)) PostEnd(IDOK);
    } else if (ctrlId == IDCANCEL && notifyCode == BN_CLICKED) {
        if (IsFlagSet(DLG_NO_CANCEL)) return;
        // The result is ignored, so an invalid value does not prevent cancelling.
        DialogChange(IDCANCEL, true, 0);
        PostEnd(IDCANCEL);
    } else {
        DialogChange(ctrlId, true, notifyCode);
    }
}

void CDefaultDlg::Post(std::function<void()> work) {
    // The work runs from the event loop, after the current handler has returned.
    QMetaObject::invokeMethod(m_listener.get(), std::move(work), Qt::QueuedConnection);
}

void CDefaultDlg::PostFocus(unsigned ctrlId) {
    Post([this, ctrlId] {
        // The control is looked up when the work runs, as it may be gone by then.
        if (QWidget* control = GetDlgItem(ctrlId)) control->setFocus();
    });
}

void CDefaultDlg::PostDefaultButton(unsigned ctrlId) {
    Post([this, ctrlId] {
        if (auto* button = GetDlgItem<QPushButton>(ctrlId)) button->setDefault(true);
    });
    PostFocus(ctrlId);
}

void CDefaultDlg::PostEnd(int result) {
    // Queued so that the click that asked for it is finished before the dialog ends.
    Post([this, result] { EndDialog(result); });
}
