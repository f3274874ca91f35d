/*
 * Runs the controls inside a host dialog by which the user picks a file format, its properties
 * and, if wanted, a conversion mode. Init has to come first, since the other steps rely on the
 * host and the flags. InitData loads the settings, VerifyData fills the list and reacts to
 * changes, ExchangeData moves values between members and controls, and SaveData writes them back.
 * The choice itself is `m_format`; `m_index` is just its place in the present list. The last
 * functions reach the same settings without the controls.
 */
#include "bitmapzor/commands/docframe/DlgFormatSelection.h"

#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/ui/controls/FileDialogs.h"
#include "zortools/ui/dialogs/DefaultDlg.h"

#include <QComboBox>

namespace {

constexpr uint32_t kFormatKey = "FSFC"_4cc, kCommonOnlyKey = "FSCE"_4cc, kModeKey = "FSMO"_4cc;
constexpr unsigned kImageKinds = FILE_IMAGE | FILE_ANIMATION | FILE_VIDEO;
enum Text : unsigned { kFormatText = 60120, kKeepText, kConvertText, kPropertiesText, kCommonOnlyText };

// Options for loading and for saving a format lie under separate keys, so neither set overwrites
// the other.
uint32_t PropertiesKey(bool loading) { return loading ? "FSLO"_4cc : "FSSA"_4cc; }

bool IsWebFormat(unsigned format) { return format == "GIF "_4cc || format == "JPEG"_4cc || format == "PNG "_4cc; }

/// Models are written by the first format of their extension, so another one would be chosen in vain.
bool IsWrittenByName(const CFileExt& format) {
    // The lookup yields one format, so of several that share a main extension only that one
    // passes.
    return fileFindParser(fileGetMainExtension(format.GetClass()), FILE_3D | FILE_WRITABLE) == format.GetClass();
}

}

void CDlgFormatSelection::Init(CDefaultDlg* host, unsigned flags) {
    m_host = host;
    m_flags = flags;
}

void CDlgFormatSelection::BuildDialog(CDialogBuilder& b) {
    b.Row(kFormatText).Combo(kFormatList).Grow().MinSize(30);
    if (Has(FORMATS_WITH_PROPERTIES)) b.Button(kProperties, kPropertiesText);
    // ExchangeData repeats this condition. The two must agree, or it would exchange a box that was
    // not built here.
    if (!Has(FORMATS_NO_COMMON_BOX) && (m_flags & FORMATS_ALL) != FORMATS_WEB)
        b.Row().Check(kCommonOnly, kCommonOnlyText);
    if (!Has(FORMATS_WITH_MODE)) return;
    b.NewGroup().Row().Radio(kKeepFormat, kKeepText);
    b.Row().Radio(kAlwaysConvert, kConvertText).NewGroup();
}

void CDlgFormatSelection::InitControls() {
    if (!Has(FORMATS_WITH_PROPERTIES)) m_host->ShowControls(false, {kProperties});
    if (Has(FORMATS_NO_COMMON_BOX)) m_host->ShowControls(false, {kCommonOnly});
}

void CDlgFormatSelection::UpdateDialog() {
    if (Has(FORMATS_WITH_MODE)) return;
    m_host->ModifyControl(kKeepFormat, MODIFY_REMOVE);
    m_host->ModifyControl(kAlwaysConvert, MODIFY_REMOVE);
}

// `kind` can hold several bits, and one in common is enough: an image that is also an animation
// passes where images are wanted. Being fit for the web is not a kind, so callers test for that
// themselves.
bool CDlgFormatSelection::IsOfWantedKind(unsigned kind) const {
    return Has(FORMATS_ALL) || (Has(FORMATS_IMAGE) && (kind & kImageKinds)) || (Has(FORMATS_3D) && (kind & FILE_3D));
}

void CDlgFormatSelection::InitData(const CCustomData& settings) {
    m_format = GetFormat(settings, FORMATS_IMAGE);
    settings.GetBool(kCommonOnlyKey, m_commonOnly, true);
    // Without the box the user could not widen the list, so it is not narrowed.
    if (Has(FORMATS_NO_COMMON_BOX)) m_commonOnly = false;
    if (Has(FORMATS_WITH_MODE)) m_mode = GetMode(settings);
    if (Has(FORMATS_WITH_PROPERTIES)) settings.GetCustomData(PropertiesKey(Has(FORMATS_FOR_LOADING)), m_properties);
    if (Has(FORMATS_WEB) || IsOfWantedKind(fileGetKindOf(m_format))) return;
    // Replaces a format of an unwanted kind. If only models are wanted and nothing is stored,
    // GetFormat has given "JPEG", which is no model, and "LIGT" takes its place.
    if (m_flags & (FORMATS_IMAGE | FORMATS_3D)) m_format = Has(FORMATS_IMAGE) ? "JPEG"_4cc : "LIGT"_4cc;
}

void CDlgFormatSelection::SaveData(CCustomData& settings) const {
    SetFormat(settings, m_format);
    settings.SetBool(kCommonOnlyKey, m_commonOnly);
    // Mode and properties are written only under their flags; otherwise the settings keep what
    // they held.
    if (Has(FORMATS_WITH_MODE)) SetMode(settings, FORMAT_CONVERT_MODE(m_mode));
    if (Has(FORMATS_WITH_PROPERTIES)) settings.SetCustomData(PropertiesKey(Has(FORMATS_FOR_LOADING)), m_properties);
}

void CDlgFormatSelection::InitFileFormatsList() {
    auto* const list = m_host->GetDlgItem<QComboBox>(kFormatList);
    if (!list) return;
    list->clear();
    for (const CFileExt& format : fileGetRegisteredFiles()) {
        if (m_commonOnly && !(format.GetProperties() & FILE_MAIN_FORMAT)) continue;
        if (Has(FORMATS_FOR_LOADING) && !format.IsReadable()) continue;
        if (Has(FORMATS_FOR_SAVING) && !(format.GetProperties() & FILE_WRITABLE)) continue;
        // Web formats are let in by their class, even when their kind is not wanted.
        if (!IsOfWantedKind(format.GetKindOf()) && !(Has(FORMATS_WEB) && IsWebFormat(format.GetClass()))) continue;
        if (Has(FORMATS_FOR_SAVING) && format.GetKindOf() & FILE_3D && !IsWrittenByName(format)) continue;
        // "jpg|jpeg" is shown as "jpg, jpeg".
        const QString extensions = ToQString(format.GetExtension()).split('|', Qt::SkipEmptyParts).join(", ");
        list->addItem(ToQString(GetFormatName(format)) + " (" + extensions + ')', format.GetClass());
    }
    // When the filters have removed the old choice, the first entry is selected, so `m_format`
    // must be read back to match it. An empty list makes it 0.
    list->setCurrentIndex(m_index = FindFormat(m_format));
    m_format = list->currentData().toUInt();
}

int CDlgFormatSelection::FindFormat(unsigned format) const {
    const auto* const list = m_host->GetDlgItem<QComboBox>(kFormatList);
    // `findData` gives -1 for a format that is not listed, which becomes the first entry.
    return list ? std::max(list->findData(format), 0) : 0;
}

void CDlgFormatSelection::ExchangeData() {
    // Before its first filling the list has nothing to say.
    if (const auto* list = m_host->GetDlgItem<QComboBox>(kFormatList); list && list->count() > 0) {
        // On the way to the dialog the index is worked out anew from the format, as a refilled
        // list may have moved it. On the way back, the selected item gives the format.
        if (!m_host->IsGettingDataFromDialog()) m_index = FindFormat(m_format);
        m_host->ExchangeInt(kFormatList, m_index);
        m_format = list->currentData().toUInt();
    }
    if ((m_flags & FORMATS_ALL) != FORMATS_WEB && !Has(FORMATS_NO_COMMON_BOX))
        m_host->ExchangeBool(kCommonOnly, m_commonOnly);
    if (Has(FORMATS_WITH_MODE)) m_host->ExchangeGroup(kKeepFormat, kAlwaysConvert, m_mode);
}

// `controlId` 0 sets everything up; otherwise it is the control that changed. Filling the list can
// change `m_format`, so it has to come before the Properties button is enabled or disabled for
// that format.
void CDlgFormatSelection::VerifyData(unsigned controlId, unsigned) {
    const bool loading = Has(FORMATS_FOR_LOADING);
    if (controlId == 0) InitControls();
    if (controlId == 0 || controlId == kCommonOnly) InitFileFormatsList();
    if (controlId == kProperties) {
        CCustomData properties;
        // The dialog works on a copy of this format's record.
        m_properties.GetCustomData(m_format, properties);
        ShowFormatProperty(loading, properties);
    }
    m_host->EnableControl(kProperties, CFileIo::HasDialog(m_format, loading) != IO_NO_DIALOG);
}

void CDlgFormatSelection::ShowFormatProperty(bool loading, CCustomData& properties) {
    const unsigned kind = fileGetKindOf(m_format);
    // Compares whole kinds, not single bits, so a model, or a video with any further kind bit,
    // gets no dialog here.
    if (kind != FILE_IMAGE && kind != (FILE_IMAGE | FILE_ANIMATION) && kind != FILE_VIDEO) return;
    // Stored only when the dialog returns true; otherwise the earlier properties stay.
    if (ShowBitmapFormatProperty(loading, m_format, properties, m_host->GetDialog()))
        m_properties.SetCustomData(m_format, properties);
}

bool CDlgFormatSelection::ShowBitmapFormatProperty(bool loading, unsigned format, CCustomData& properties,
                                                   CWnd* parent) {
    return C2DIo::ShowDialog(format, loading, 1, nullptr, &properties, parent);
}

// `type` matters only when no format is stored; a stored one is returned even if it does not suit
// the type. A combination of types falls back to "JPEG".
unsigned CDlgFormatSelection::GetFormat(const CCustomData& settings, FORMAT_SELECTION_TYPE type) {
    const unsigned usual = type == FORMATS_3D ? "WAVF"_4cc : type == FORMATS_WEB ? "IHTM"_4cc : "JPEG"_4cc;
    return GetUIntOr(settings, kFormatKey, usual);
}

void CDlgFormatSelection::SetFormat(CCustomData& settings, unsigned format) { settings.SetUInt(kFormatKey, format); }

FORMAT_CONVERT_MODE CDlgFormatSelection::GetMode(const CCustomData& settings) {
    return FORMAT_CONVERT_MODE(GetUIntOr(settings, kModeKey, FORMAT_KEEP_IF_POSSIBLE));
}

void CDlgFormatSelection::SetMode(CCustomData& settings, FORMAT_CONVERT_MODE mode) { settings.SetUInt(kModeKey, mode); }

// The settings hold one record for each direction, and in it one record for each format. The
// dialog keeps the outer one in `m_properties`.
CCustomData CDlgFormatSelection::GetFormatProperties(bool loading, unsigned format, const CCustomData& settings) {
    CCustomData all, properties;
    settings.GetCustomData(PropertiesKey(loading), all);
    all.GetCustomData(format, properties);
    return properties;
}

void CDlgFormatSelection::SetFormatProperties(bool loading, unsigned format, CCustomData& settings,
                                              const CCustomData& properties) {
    CCustomData all;
    // The outer record is read first and written back whole; starting from an empty one would lose
    // the properties of the other formats.
    settings.GetCustomData(PropertiesKey(loading), all);
    all.SetCustomData(format, properties);
    settings.SetCustomData(PropertiesKey(loading), all);
}
