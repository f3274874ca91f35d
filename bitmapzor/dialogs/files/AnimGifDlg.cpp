/*
 * Runs the settings dialog of an animated GIF, in which one set of controls edits the settings of
 * many frames. InitData fills m_settings with one entry for each frame, from the options and then
 * from the frame's own attributes. While the dialog is open, m_shown holds what the controls show,
 * and Share moves values between it and the entries of the selected images. SaveData writes the
 * entries back to the frames. The entries and m_frames go by the same index, so the frames must
 * keep their order and number meanwhile.
 */
#include "bitmapzor/dialogs/files/AnimGifDlg.h"

#include "bitmapzor/commands/docframe/ImagesCtrl.h"
#include "bitmapzor/dialogs/files/Texts.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/layers/FrameBitmap.h"

#include <QAbstractItemView>
#include <QKeyEvent>

using namespace FileText;

namespace {

constexpr float kShortestDelay = 0.1f, kLongestDelay = 65;
// The delay attribute of a frame counts hundredths of a second, while the dialog works in seconds:
// 25 ticks are 0.25.
constexpr float kTicksPerSecond = 100;

}

void CAnimGifDlg::BuildDialog(CDialogBuilder& b) {
    b.Title(kAnimationTitle).Columns();
    CCommonConvertIndexDlg::BuildRows(b.Section(30, kColorsConversion));
    m_size.Build(b.Section(32, kImagesSize));
    b.Section(33, kOther).Row(kLoops).Number(kLoopsEdit, 6);
    b.Row().Check(kLzwBox, kCompressedGif);

    b.NextColumn().Section(31, kSelectedImages);
    b.Row().Add(kImages, m_images = new CImagesCtrl).Grow().Tall().MinSize(56, 13);
    b.Row().Check(kTransparentBox, kTransparency);
    m_key.Build(b.Row(kTransparencyColor, kKeyLabel));
    b.Row(kDelay).Number(kDelayEdit, 6);
    b.Row(kDisposal).Combo(kDisposalCombo, kDisposals);
    b.EndColumns().OkCancel();
    for (auto* view : m_images->findChildren<QAbstractItemView*>()) view->setAccessibleName(m_images->accessibleName());
    // A new selection is treated like a changed control, which makes VerifyData load the settings
    // of the first selected image.
    connect(m_images, &CImagesCtrl::ImagesCtrlNotify, this, [this] { DialogChange(kImages, false, 0); });
}

void CAnimGifDlg::OnInitDialog() {
    m_images->SetFlag(IMAGES_ITEM_PER_FILE, true);
    m_images->SetFrames(m_frames, {150, 150});
    // Selected before the base class continues, because Share does nothing without a selection.
    m_images->SelectItems(ListSelectAll);
    CIOBmapOptions::OnInitDialog();
}

void CAnimGifDlg::InitData(CCustomData& options, CCustomData&) {
    m_palette.Init(this, m_image, false);
    m_palette.InitData(options);
    m_size.InitData(options, {m_image->GetWidth(), m_image->GetHeight()});
    options.GetUInt(OPTION_LOOPS, m_loops);
    // A file that already has several frames brings its own loop count, or 0 when it names none,
    // and the one from the options no longer counts.
    if (m_image->GetFileFrameNbr() > 1) m_loops = GetUIntOr(m_image->GetCustomData(), ATTRIBUTE_ANIMATION_ITERATION, 0);
    options.GetBool(OPTION_LZW, m_compressed, true);
    options.GetBool(OPTION_TRANSPARENT, m_shown.transparent);
    options.GetULong(OPTION_TRANSPARENT_COLOR, m_shown.key);
    options.GetFloat(OPTION_DELAY, m_shown.delay, ImageSettings().delay);
    options.GetUInt(OPTION_DISPOSAL, m_shown.disposal, ImageSettings().disposal);
    // The lower bound for the delay field. It begins at 0.1 or a shorter delay from the options,
    // and the loop below lowers it further: a frame with 2 ticks brings it to 0.02.
    m_shortestDelay = std::min(kShortestDelay, m_shown.delay);

    m_settings.clear();
    for (const CLayerBitmap* frame : *m_frames) {
        // Starts as a copy of the settings from the options, so a frame keeps those for which it
        // has no attribute.
        ImageSettings& settings = m_settings.emplace_back(m_shown);
        CTagValue value;
        if (frame->GetImageAttribute(ATTRIBUTE_ALPHA, value, TAGDATA_UINT))
            settings.transparent = value.GetUInt() == kGifTransparent;
        // A frame with transparency of its own counts as transparent unless its attribute says
        // opaque. `value` must still hold the alpha attribute here, so this has to come before the
        // next read uses it again.
        if (frame->GetTransparency()) settings.transparent = value.GetUInt() != kGifOpaque;
        if (frame->GetImageAttribute(ATTRIBUTE_BACKGROUND_COLOR, value, TAGDATA_COLOR)) settings.key = value.GetColor();
        if (frame->GetImageAttribute(ATTRIBUTE_ANIMATION_DELAY, value, TAGDATA_UINT))
            settings.delay = float(value.GetUInt()) / kTicksPerSecond;
        if (frame->GetImageAttribute(ATTRIBUTE_GIF_DISPOSAL, value, TAGDATA_UINT)) settings.disposal = value.GetUInt();
        m_shortestDelay = std::min(m_shortestDelay, settings.delay); // what an image brings along is not refused
    }
}

void CAnimGifDlg::ExchangeData() {
    m_palette.ExchangeData();
    m_size.ExchangeData(*this);
    ExchangeBool(kTransparentBox, m_shown.transparent);
    ExchangeFloat(kDelayEdit, m_shown.delay, 2, MSG_DEFAULT, m_shortestDelay, BOUND_REFUSE, kLongestDelay,
                  BOUND_REFUSE);
    ExchangeUInt(kDisposalCombo, m_shown.disposal);
    // A GIF stores the loop count in 16 bits.
    ExchangeUInt(kLoopsEdit, m_loops, MSG_DEFAULT, 0, BOUND_REFUSE, 0xFFFF, BOUND_REFUSE);
    ExchangeBool(kLzwBox, m_compressed);
    // m_key has its own copy of the colour for the swatch. It is filled from m_shown here, and
    // OnCommand takes a newly picked colour back.
    m_key.color = m_shown.key;
    m_key.Show(*this);
    EnableControls(m_shown.transparent, {kKeyLabel, kKeySwatch, kKeyPicker});
}

template <class T> void CAnimGifDlg::Share(T ImageSettings::*setting, unsigned marked, bool changed, bool load) {
    CUIntArray selected;
    // Without a change, a load or a selection, the entries and the font of the label stay as they
    // are.
    if (!(changed || load) || m_images->GetSelectedIndexes(selected) == 0) return;
    // With several images selected, the controls show the first one's value.
    if (load) m_shown.*setting = m_settings[selected.front()].*setting;
    bool differ = false;
    for (const uint32_t index : selected) {
        if (changed) m_settings[index].*setting = m_shown.*setting;
        // Delays of 0.1, 0.1 and 0.5 load as 0.1, and the third one makes the label bold. Typing
        // 0.3 then writes all three, so nothing differs and the null font takes the bold away.
        differ |= m_settings[index].*setting != m_shown.*setting;
    }
    QFont bold = font();
    bold.setBold(true);
    SetItemFont(marked, differ ? &bold : nullptr);
}

bool CAnimGifDlg::VerifyData(unsigned ctrlId, unsigned notifyCode) {
    if (!m_palette.VerifyData(ctrlId, notifyCode)) return false;
    m_size.KeepProportions(ctrlId);
    // The id 0 and the image list load from the selection. Other ids can at most carry their own
    // setting to the selected images.
    const bool load = ctrlId == 0 || ctrlId == kImages;
    // Other notifications from these two controls must not count as a change, since that would
    // write the shown value over images that differ in it.
    const bool edited = ctrlId == kDelayEdit && notifyCode == EN_CHANGE,
               chosen = ctrlId == kDisposalCombo && notifyCode == CBN_SELCHANGE;
    Share(&ImageSettings::transparent, kTransparentBox, ctrlId == kTransparentBox, load);
    Share(&ImageSettings::key, kKeyLabel, ctrlId == kKeySwatch || ctrlId == kKeyPicker, load);
    Share(&ImageSettings::delay, kDelayEdit, edited, load);
    Share(&ImageSettings::disposal, kDisposalCombo, chosen, load);
    // Loading may have changed m_shown, so the controls are filled again.
    SetDataToDialog();
    return true;
}

void CAnimGifDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    // The two colour controls are asked in turn, and a false from either ends the command here.
    if (notifyCode == BN_CLICKED && !(m_size.background.OnCommand(*this, ctrlId) && m_key.OnCommand(*this, ctrlId)))
        return;
    // Has to be set before the base class handles the command, because Share copies the key from
    // m_shown and not from m_key.
    m_shown.key = m_key.color;
    CIOBmapOptions::OnCommand(ctrlId, notifyCode);
}

void CAnimGifDlg::keyPressEvent(QKeyEvent* event) {
    if (!event->matches(QKeySequence::SelectAll)) return CIOBmapOptions::keyPressEvent(event);
    m_images->SelectItems(ListSelectAll);
    // The same call that the list's notification makes, so that the settings are loaded for the
    // new selection.
    DialogChange(kImages, false, 0);
}

void CAnimGifDlg::SaveData(CCustomData& options, CCustomData&) {
    m_palette.SaveData(options);
    m_size.SaveData(options);
    options.SetUInt(OPTION_WIDTH, m_size.width);
    options.SetUInt(OPTION_HEIGHT, m_size.height);
    // The shown settings go into the options, where InitData finds them as the start for frames
    // without attributes.
    options.SetBool(OPTION_TRANSPARENT, m_shown.transparent);
    options.SetULong(OPTION_TRANSPARENT_COLOR, m_shown.key);
    options.SetFloat(OPTION_DELAY, m_shown.delay);
    options.SetUInt(OPTION_DISPOSAL, m_shown.disposal);
    options.SetUInt(OPTION_LOOPS, m_loops);
    options.SetBool(OPTION_LZW, m_compressed);

    for (size_t i = 0; i < m_settings.size(); i++) {
        // Uses the frame at the same index as in InitData, where the entries were made in the
        // order of m_frames.
        CLayerBitmap& frame = *m_frames->at(i);
        CTagValue key;
        key.SetColor(m_settings[i].key);
        frame.SetImageAttribute(ATTRIBUTE_BACKGROUND_COLOR, key);
        CCustomData& attributes = frame.GetCustomData();
        attributes.SetUInt(ATTRIBUTE_ALPHA, m_settings[i].transparent ? kGifTransparent : kGifOpaque);
        // Rounded to the nearest tick, as many decimal fractions have no exact float and could
        // otherwise end one tick short.
        attributes.SetUInt(ATTRIBUTE_ANIMATION_DELAY, uint32_t(std::lround(m_settings[i].delay * kTicksPerSecond)));
        attributes.SetUInt(ATTRIBUTE_GIF_DISPOSAL, m_settings[i].disposal);
        // Loops, compression and interlacing belong to the whole animation, so each frame gets the
        // same values.
        attributes.SetUInt(ATTRIBUTE_ANIMATION_ITERATION, m_loops);
        attributes.SetUInt(ATTRIBUTE_COMPRESS, m_compressed ? kCompressedByLzw : kNotCompressed);
        attributes.SetUInt(ATTRIBUTE_INTERLACE, kNotInterlaced);
    }
}
