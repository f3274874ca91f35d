#pragma once

#include "platform/core/Array.h"
#include "platform/core/Prompt.h"
#include "platform/core/Time.h"
#include "platform/ui/Controls.h"
#include "platform/ui/DialogBuilder.h"
#include "zortools/foundation/records/CustomData.h"

#include <functional>
#include <memory>
#include <optional>

enum DialogFlags : unsigned {
    DLG_STRETCH_X = 0x1,      ///< some controls grow with the window; set by `SetResizableControls`
    DLG_STRETCH_Y = 0x2,      ///< the same for the height
    DLG_NO_CANCEL = 0x4,      ///< Cancel and Escape do nothing
    DLG_FILL_PARENT = 0x8,    ///< a panel is at least as tall as its place, and can be dragged when it is taller
    DLG_ENTER_IN_EDIT = 0x10, ///< Enter leaves the focus in a single-line edit, and presses the default button
    DLG_STARTED = 0x1000,
    DLG_MODIFIED = 0x2000,  ///< the layout is not the one that was built
    DLG_DRAGGABLE = 0x4000, ///< a panel is taller than its place
    DLG_OVER_GRIP = 0x8000, ///< the pointer is where that panel can be taken
    DLG_DRAGGING = 0x10000,
    DLG_MODAL = 0x20000,
};

/// What happens to a number beyond a bound. With any of them, it is clamped before it is shown.
enum BoundFlags : int { BOUND_NONE = 0, BOUND_REFUSE = 1, BOUND_CLAMP = 2 };
/// In place of the text that refuses a value: the general one, or none at all.
inline constexpr unsigned MSG_DEFAULT = 0, MSG_NONE = ~0u;

enum ModifyFlags : unsigned {
    MODIFY_HIDE = 0x1,           ///< its room stays
    MODIFY_CENTRE = 0x2,         ///< in its row
    MODIFY_REMOVE = 0x4,         ///< hides its row, or the section, and closes the gap
    MODIFY_REMOVE_SECTION = 0x8, ///< the same
    MODIFY_FOLD = 0x10,          ///< only the section's caption stays
    MODIFY_EMPTY = 0x20,         ///< folds the section and gives it the value as its height
    MODIFY_HEIGHT = 0x40,        ///< the value is its height; without one it is removed
    MODIFY_LEAVE_GAP = 0x80,     ///< what is removed or folded leaves so many pixels free
};

enum ControlFlags : unsigned { CONTROL_STRETCH_X = 0x2, CONTROL_STRETCH_Y = 0x4, CONTROL_AUTO_HEIGHT = 0x8 };

/// What dialogs, pages and panels share: it binds a window's controls to values, and these to a record.
///
/// A dialog makes its controls in `BuildDialog`, takes its fields from the record in `InitData`, names each field with
/// its control in `ExchangeData` and stores the fields in `SaveData`. Each change by the user reads all controls and,
/// when their values are valid, shows them again (`VerifyData`). Only validation, by OK, complains.
class CDefaultDlg {
public:
    CDefaultDlg();
    virtual ~CDefaultDlg();

    /// Both are borrowed. Without a record the dialog has one of its own.
    void SetDialog(QWidget* dialog, CCustomData* data);
    QWidget* GetDialog() const { return m_dialog; }
    CCustomData* GetCustomData() const { return m_data; }
    /// From the start-up to the end of the window.
    bool IsCreated() const { return m_created; }

    void SetFlags(unsigned mask, bool on) { m_flags = on ? m_flags | mask : m_flags & ~mask; }
    bool IsFlagSet(unsigned mask) const { return (m_flags & mask) == mask; }
    bool IsOneFlagSet(unsigned mask) const { return m_flags & mask; }

    // What a dialog overrides

    virtual void InitData(CCustomData& /*data*/) {}
    virtual void SaveData(CCustomData& /*data*/) {}
    virtual void ExchangeData() {}
    /// Reacts to a change; false when a value is invalid. The control is 0 at start-up and `IDOK` for a validation.
    virtual bool VerifyData(unsigned ctrlId, unsigned notifyCode);
    virtual void OnFocusChanged(unsigned /*ctrlId*/, bool /*gained*/) {}

    /// `OnCommand`, for the event loop and for menus: nothing is thrown.
    void Report(unsigned ctrlId, unsigned notifyCode);

    // The change cycle

    /// Calls the callbacks, then `VerifyData`; false also when one of them throws. With `fromControl`, the edit that
    /// has the focus keeps its text.
    virtual bool DialogChange(unsigned ctrlId, bool fromControl, unsigned notifyCode);
    virtual void SetDataToDialog();
    virtual void GetDataFromDialog();
    /// Copies the record into the dialog's and shows it.
    void ReinitDialog(const CCustomData& data);
    /// Tells the user of the first invalid value and gives its control the focus. When all are valid, `save` stores
    /// them in `data`, or else in the dialog's record.
    bool ValidateDialog(bool save, CCustomData* data = nullptr);
    using VerifyCallback = int (*)(unsigned ctrlId, unsigned notifyCode, void* userData);
    void AddVerifyDataCallback(VerifyCallback callback, void* userData);
    /// Refuses a control's value. In a validation, or with `force`, the user is told and the call does not return: the
    /// change cycle ends with false.
    void InvalidParams(unsigned ctrlId, unsigned msgId = MSG_DEFAULT, bool force = false);
    bool AreParamsValid() const { return m_paramsValid; }
    bool IsValidating() const { return m_state == validating; }
    bool IsInitialising() const { return m_state == initialising; }
    bool IsGettingDataFromDialog() const { return m_gettingData; }
    /// Within a change cycle, when controls are not listened to.
    bool IsChanging() const { return m_changeDepth != 0; }

    // For `ExchangeData`. All give false for a missing control or one of another kind, and for a text that is no
    // number.

    bool ExchangeBool(unsigned id, bool& value);
    bool ExchangeBool(unsigned id, int& value);
    /// Buttons with consecutive numbers. When none is checked the index is ~0u.
    bool ExchangeGroup(unsigned firstId, unsigned lastId, unsigned& index);
    /// The number in an edit, for which alone the bounds hold, or the index of a combo box, the position of a slider,
    /// the state of a button or the key of a hot-key field. A text that is no number is refused when the minimum
    /// refuses, and else stands for the minimum.
    bool ExchangeInt(unsigned id, int& value, unsigned msgId = 0, int min = 0, int minFlags = 0, int max = 0,
                     int maxFlags = 0);
    bool ExchangeUInt(unsigned id, unsigned& value, unsigned msgId = 0, unsigned min = 0, int minFlags = 0,
                      unsigned max = 0, int maxFlags = 0);
    /// Of 32 bits, as the longs of a record.
    template <class... Bounds> bool ExchangeLong(unsigned id, int32_t& value, Bounds... bounds) {
        return ExchangeInt(id, value, bounds...);
    }
    template <class... Bounds> bool ExchangeULong(unsigned id, uint32_t& value, Bounds... bounds) {
        return ExchangeUInt(id, value, bounds...);
    }
    bool ExchangeLong2(unsigned id, int64_t& value, unsigned msgId = 0, int64_t min = 0, int minFlags = 0,
                       int64_t max = 0, int maxFlags = 0);
    bool ExchangeULongLong(unsigned id, uint64_t& value, unsigned msgId = 0, uint64_t min = 0, int minFlags = 0,
                           uint64_t max = 0, int maxFlags = 0);
    /// An edit, or a slider, whose position is divided by the length of its range.
    bool ExchangeFloat(unsigned id, float& value, unsigned decimals = 2, unsigned msgId = 0, float min = 0,
                       int minFlags = 0, float max = 0, int maxFlags = 0);
    /// An edit, a combo box or a label.
    bool ExchangeString(unsigned id, CString& value, unsigned msgId = 0, bool allowEmpty = true);
    /// The text of a combo box and, `withItems`, its list.
    bool ExchangeStringArray(bool read, unsigned id, CString& current, CStringArray& items, bool withItems,
                             bool allowEmpty, unsigned msgId);
    bool ExchangeStringArray(unsigned id, CString& current, CStringArray& items, bool withItems = true,
                             bool allowEmpty = true, unsigned msgId = 0);
    bool ExchangeDate(unsigned id, CTime& value);

    // Controls. Missing ones are passed over.

    using Ids = std::initializer_list<unsigned>;
    QWidget* GetDlgItem(unsigned id) const { return FindControl(m_dialog, id); }
    template <class T> T* GetDlgItem(unsigned id) const { return FindControl<T>(m_dialog, id); }
    CString GetText(unsigned id, bool trim = false) const;
    /// Starts no change cycle.
    bool SetText(unsigned id, const UiText& text);
    void SetTexts(const UiText& text, Ids ids);
    void EnableControl(unsigned id, bool enable);
    void EnableControls(bool enable, Ids ids);
    bool IsControlEnabled(unsigned id) const;
    /// A hidden control keeps its room; its label goes with it.
    void ShowControls(bool show, Ids ids);
    /// Null stands for the desktop's font.
    void SetItemFont(unsigned id, const QFont* font);
    /// Puts the caret of an edit there; -1 is its end.
    void SlideText(unsigned id, int position) { SlideText(m_dialog, id, position); }
    static void SlideText(QWidget* dialog, unsigned id, int position);
    /// "|" separates the items. With -1 the selection stays where it was.
    void ComboFromExtractString(unsigned id, const UiText& items, int selection = -1);
    CString ExtractStringFromCombo(unsigned id, int& count) const;
    /// How many lines drop down; ~0u for up to 15.
    void ComboSetDefaultHeight(unsigned id, unsigned lines = ~0u);
    /// Listens to a control that was made after the start-up.
    void WatchControl(QWidget* control);

    // Layout

    /// Queues `ModifyFlags`.
    void ModifyControl(unsigned id, unsigned modFlags, int value = -1);
    /// Takes the last run back, applies the queue and fits the dialog to its content.
    void DoControlModification();
    /// Each control takes one in so many parts of the spare width or height; with 0 it keeps to the right edge.
    void SetResizableControls(bool horizontal, std::initializer_list<std::pair<unsigned, int>> idsAndShares);
    void SetControlFlag(unsigned id, unsigned controlFlags, bool on);
    /// Gives sections a toggle; one that is unfolded stays so.
    void SetUnfoldControls(std::initializer_list<std::pair<unsigned, bool>> idsAndUnfolded);
    bool IsUnfold(unsigned id) const;
    /// Whether a parent cuts the control off; then `partly` tells whether some of it shows.
    bool IsItemClipped(unsigned id, bool& partly) const;

    // Done when the running handler has returned

    void PostFocus(unsigned ctrlId);
    /// Also gives it the focus.
    void PostDefaultButton(unsigned ctrlId);
    void PostEnd(int result);

protected:
    virtual void BuildDialog(CDialogBuilder& /*builder*/) {}
    /// The controls exist. An override calls this first: it shows the record's values and places the window.
    virtual void OnInitDialog();
    /// What a control reports comes here first. OK validates, saves and ends the dialog, Cancel ends it (each only
    /// where there is such a button), and all else is a `DialogChange`.
    virtual void OnCommand(unsigned ctrlId, unsigned notifyCode);
    /// F1.
    virtual void OnHelp() {}
    virtual void EndDialog(int /*result*/) {}
    /// The record keeps the place of a window; without one it is centred.
    virtual void InitDialogPosition();
    virtual void SaveDialogPosition();

    // For the window classes

    /// Calls `BuildDialog` unless the window has its layout.
    void BuildControls();
    /// Builds, then calls `OnInitDialog`; nothing while the window is created.
    void StartUp();
    void ShutDown();
    /// Fits the window to its content.
    void Refit();

private:
    class CListener;
    struct Layout;
    enum State { idle, initialising, validating };

    /// False when `work` throws.
    static bool Attempt(const std::function<bool()>& work);
    void Post(std::function<void()> work);
    bool IsTypingIn(const QWidget* edit) const;
    template <class T> struct Bounds;
    template <class T> bool ExchangeInteger(unsigned id, T& value, const Bounds<T>& bounds);
    template <class T> bool Accept(unsigned id, std::optional<T> scanned, T& value, const Bounds<T>& bounds);
    bool ExchangeText(bool read, QWidget* control, CString& value, unsigned msgId, bool allowEmpty);
    /// Drags a tall panel; true when the event is used up.
    bool OnPanelEvent(QEvent& event);

    QWidget* m_dialog = nullptr;
    CCustomData m_ownData;
    CCustomData* m_data = &m_ownData;
    unsigned m_flags = 0;
    bool m_created = false;
    int m_changeDepth = 0;
    State m_state = initialising;
    bool m_paramsValid = true;
    bool m_gettingData = true;
    bool m_changeFromControl = false;
    std::vector<std::pair<VerifyCallback, void*>> m_callbacks;
    std::unique_ptr<CListener> m_listener;
    std::unique_ptr<Layout> m_layout;
};
