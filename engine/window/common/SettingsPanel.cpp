/*
 * Builds the form that edits the settings of a reduction. The constructor copies the given
 * settings into m_settings and lays out the sections; the controls then work on that copy. A
 * usable control has a function in m_showers that shows its part of the settings, and a handler
 * that writes the user's change back. An edit ends in OnEdited, which adapts the export flags,
 * shows the settings anew and emits Changed, so one change can enable or alter other controls.
 */
#include "engine/window/common/SettingsPanel.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "engine/reduction/Texts.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/NumberField.h"
#include "engine/window/common/Texts.h"
#include "platform/ui/Controls.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/QtText.h"
#include "platform/ui/Section.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QCheckBox>
#include <QLabel>
#include <QLayout>

#include <numbers>
#include <numeric>

namespace {

constexpr double kLargestDistance = 999, kFirstDistance = 0.01;

/// Without the feature, and its three strengths.
std::vector<unsigned> GetStrengths(unsigned keep, unsigned protect, unsigned exclude) {
    // The order is that of the choices in the combo box, whose index picks the entry; the last
    // one, 0, switches the feature off.
    return {keep, keep | protect, keep | exclude, 0};
}

/// Attributes that are not kept are not written either.
unsigned GetExportFlags(unsigned flags, unsigned mode) {
    constexpr std::pair<unsigned, unsigned> kRemovals[] = {{OPTIMIZE_KEEP_UV, EXPORT_REMOVE_UV},
                                                           {OPTIMIZE_KEEP_VC, EXPORT_REMOVE_VERTEX_COLORS},
                                                           {OPTIMIZE_KEEP_NORMALS, EXPORT_REMOVE_NORMALS}};
    // Without OPTIMIZE_KEEP_UV in the mode, EXPORT_REMOVE_UV is set; once the mode has it again,
    // the removal is cleared. Other export flags pass through unchanged.
    for (const auto& [keep, removal] : kRemovals) flags = mode & keep ? flags & ~removal : flags | removal;
    return flags;
}

}

CBatchSettings RecallSettings(const CCustomData& record) {
    CBatchSettings settings(record);
    // A negative value means off for both, so the panel opens with these two boxes unchecked,
    // whatever the record held.
    settings.highestCost = settings.mergeDistance = -1;
    return settings;
}

CSettingsPanel::CSettingsPanel(const CBatchSettings& settings, const CModelFeatures& model, bool isWide)
    : m_settings(settings) {
    CDialogBuilder b(*this);
    if (isWide) b.Columns();
    AddKeepSection(b, model);
    if (model.selection || !isWide) // a wide panel is for many models
        AddModes(b, kSelection, TEXT_SELECTION, {0, OPTIMIZE_FREEZE_SELECTION, OPTIMIZE_FREEZE_INVERT_SELECTION},
                 model.selection);
    AddQualitySection(b);
    if (isWide) b.NextColumn();
    // No setting that changes the result lies hidden in a folded section.
    const CReductionSettings usual;
    // The tuples hold references, not copies, which is fine because both settings outlive the
    // comparison. One differing member is enough to unfold the section.
    const auto getTolerances = [](const CReductionSettings& s) {
        return std::tie(s.textureTolerance, s.colourTolerance, s.normalThreshold, s.symetryTolerance, s.highestCost);
    };
    const auto getPreparation = [](const CReductionSettings& s) {
        return std::tie(s.healsSeams, s.mergeDistance, s.mergesCoplanar, s.hiddenNodes);
    };
    AddToleranceSection(b, model, isWide || getTolerances(settings) != getTolerances(usual));
    AddBeforeSection(b, model, isWide || getPreparation(settings) != getPreparation(usual));
    b.EndSection();
    b.Row().Gap().Button(kDefaults, TEXT_DEFAULTS, [this] { RestoreDefaults(); }).Tip(TEXT_DEFAULTS + kTip);
    for (const CSection* section : findChildren<CSection*>())
        section->layout()->setContentsMargins(0, 0, 0, fontMetrics().height() / 2);
    b.KeepRowsAtTop();
    // Comes last, when the sections have registered their showers; until then the controls hold no
    // values.
    ShowSettings();
}

void CSettingsPanel::AddKeepSection(CDialogBuilder& b, const CModelFeatures& model) {
    b.Section(kKeepSection, TEXT_KEEP_SECTION);
    AddModes(b, kBorders, TEXT_BORDERS, {OPTIMIZE_PROTECT_BORDERS, OPTIMIZE_EXCLUDE_BORDERS, OPTIMIZE_CRUNCH_BORDERS},
             true);
    AddModes(b, kMaterials, TEXT_MATERIALS,
             GetStrengths(OPTIMIZE_KEEP_MATERIALS, OPTIMIZE_PROTECT_MATERIALS, OPTIMIZE_EXCLUDE_MATERIALS),
             model.materialBoundaries);
    AddModes(b, kTextures, TEXT_TEXTURES, GetStrengths(OPTIMIZE_KEEP_UV, OPTIMIZE_PROTECT_UV, OPTIMIZE_EXCLUDE_UV),
             model.textures);
    AddModes(b, kColours, TEXT_COLOURS, GetStrengths(OPTIMIZE_KEEP_VC, OPTIMIZE_PROTECT_VC, OPTIMIZE_EXCLUDE_VC),
             model.colours);
    AddModes(b, kNormals, TEXT_NORMALS,
             GetStrengths(OPTIMIZE_KEEP_NORMALS, OPTIMIZE_PROTECT_NORMALS, OPTIMIZE_EXCLUDE_NORMALS), model.normals);
    AddModes(b, kSymmetry, TEXT_SYMMETRY, {0, OPTIMIZE_SYMETRY_YZ, OPTIMIZE_SYMETRY_XZ, OPTIMIZE_SYMETRY_XY}, true);
    // Starts with its whole row hidden; ShowSymetricEdges brings the row back while a symmetry is
    // chosen.
    b.Row().Gap().Text({}, kSymetricEdges).As(m_symetricEdges);
    QSizePolicy policy = m_symetricEdges->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // while they are counted, or the rows below would jump
    m_symetricEdges->setSizePolicy(policy);
    m_symetricEdges->parentWidget()->hide();
}

void CSettingsPanel::AddQualitySection(CDialogBuilder& b) {
    b.Section(kQualitySection, TEXT_QUALITY_SECTION);
    AddModeCheck(b, kCompactFaces, TEXT_COMPACT_FACES, OPTIMIZE_COMPACT_FACES);
    AddModeCheck(b, kPreventFlips, TEXT_PREVENT_FLIPS, OPTIMIZE_PREVENT_FLIP);
    AddModeCheck(b, kAutoStop, TEXT_AUTO_STOP, OPTIMIZE_AUTO_STOP);
    AddModeCheck(b, kLockPoints, TEXT_LOCK_POINTS, OPTIMIZE_LOCK_POSITION);
}

void CSettingsPanel::AddToleranceSection(CDialogBuilder& b, const CModelFeatures& model, bool isUnfolded) {
    // The lambdas below capture `s` by reference. It names the member m_settings, so they stay
    // valid after this method has returned, for as long as the panel lives.
    CBatchSettings& s = m_settings;
    const auto add = [&](Control id, unsigned label, CNumberField* field, bool isThere, unsigned modes, auto get,
                         auto set) {
        b.Row().Label(label).Gap();
        // The field can be used only if the model has the feature and the mode keeps it. The
        // condition is asked again after an edit, so switching textures off disables their
        // tolerance at once.
        AddNumber(
            b, id, field, [&s, isThere, modes] { return isThere && s.optimizeMode & modes; }, get, set);
        b.Tip(label + kTip);
    };
    b.Section(kToleranceSection, TEXT_TOLERANCE_SECTION).Foldable(isUnfolded);
    add(
        kTextureTolerance, TEXT_TEXTURE_TOLERANCE, new CNumberField(0, 1, 6, 6), model.textureSeams, OPTIMIZE_KEEP_UV,
        [&s] { return std::max(s.textureTolerance, 0.0f); }, [&s](double value) { s.textureTolerance = float(value); });
    // A negative tolerance stands for no choice, and the field shows the default of
    // CFeatureSettings instead. Showing it does not store it; that takes an entry by the user.
    add(
        kColourTolerance, TEXT_COLOUR_TOLERANCE, new CNumberField(0, 255, 0, 6), model.colours, OPTIMIZE_KEEP_VC,
        [&s] { return s.colourTolerance < 0 ? CFeatureSettings().colourTolerance : s.colourTolerance; },
        [&s](double value) { s.colourTolerance = int(value); });
    // The field speaks in degrees, the setting in radians: 90 typed is stored as about 1.571 and
    // shown as 90 again.
    add(
        kNormalTolerance, TEXT_NORMAL_TOLERANCE, new CNumberField(0, 90, 2, 6), model.normals, OPTIMIZE_KEEP_NORMALS,
        [&s] {
            return (s.normalThreshold < 0 ? CFeatureSettings().normalThreshold : s.normalThreshold) * 180 /
                   std::numbers::pi;
        },
        [&s](double degrees) { s.normalThreshold = degrees * std::numbers::pi / 180; });
    add(
        kSymmetryTolerance, TEXT_SYMMETRY_TOLERANCE, new CNumberField(0, 1, 6, 6), true, kSymetryModes,
        [&s] { return std::max(s.symetryTolerance, 0.0f); }, [&s](double value) { s.symetryTolerance = float(value); });

    // The cost is a squared distance: 0.5 typed is stored as 0.25, and the square root shows 0.5
    // again. A cost of 0 is still a limit; only a negative one means none.
    const auto isLimited = [&s] { return s.highestCost >= 0; };
    const auto limit = [&s](double distance) { s.highestCost = float(distance * distance); };
    // Checking the box starts from a distance of 0.01, thus a cost of 0.0001, the same number that
    // the disabled field was showing. Unchecking drops the number typed before.
    AddCheck(b, kLimitsError, TEXT_LARGEST_ERROR, isLimited,
             [&s, limit](bool on) { on ? limit(kFirstDistance) : void(s.highestCost = -1); });
    AddNumber(
        b.Gap(), kLargestError, new CNumberField(0, kLargestDistance, 6, 6), isLimited,
        [&s] { return s.highestCost < 0 ? kFirstDistance : std::sqrt(s.highestCost); }, limit);
    b.Tip(TEXT_LARGEST_ERROR + kTip);
}

void CSettingsPanel::AddBeforeSection(CDialogBuilder& b, const CModelFeatures& model, bool isUnfolded) {
    CBatchSettings& s = m_settings;
    // `flag` refers to a member of m_settings, so both lambdas read and write the setting itself.
    const auto addFlag = [&](Control id, unsigned label, bool& flag) {
        AddCheck(
            b, id, label, [&flag] { return flag; }, [&flag](bool on) { flag = on; });
    };
    b.Section(kBeforeSection, TEXT_BEFORE_SECTION).Foldable(isUnfolded);
    addFlag(kHealSeams, TEXT_HEAL_SEAMS, s.healsSeams);
    const auto merges = [&s] { return s.mergeDistance >= 0; };
    // Here 0 counts as on, so the box must store -1 to switch merging off. The field shows 0 in
    // both cases and differs only in being enabled.
    AddCheck(b, kMergesPoints, TEXT_MERGE_POINTS, merges, [&s](bool on) { s.mergeDistance = on ? 0 : -1; });
    AddNumber(
        b.Gap(), kMergeDistance, new CNumberField(0, kLargestDistance, 6, 6), merges,
        [&s] { return std::max(s.mergeDistance, 0.0f); }, [&s](double value) { s.mergeDistance = float(value); });
    b.Tip(TEXT_MERGE_POINTS + kTip);
    addFlag(kMergeFlat, TEXT_MERGE_FLAT, s.mergesCoplanar);
    addFlag(kHiddenObjects, TEXT_HIDDEN_OBJECTS, s.hiddenNodes);
    // Applies to the control added last, the box for hidden objects.
    b.Disabled(!model.hiddenObjects);
}

// Ties a combo box to a group of bits in optimizeMode, where entry n of `modes` belongs to item n.
// If the feature is of no use, the box is disabled with a text that says why, and the bits stay as
// they came.
void CSettingsPanel::AddModes(CDialogBuilder& b, Control id, unsigned label, const std::vector<unsigned>& modes,
                              bool isUseful) {
    QComboBox* combo;
    const unsigned noUse = id == kMaterials ? TEXT_NO_BOUNDARIES : TEXT_NOT_IN_MODEL;
    b.Row(label).Combo(id, isUseful ? label + kItems : noUse).Grow().Tip(label + kTip).As(combo);
    combo->setEnabled(isUseful);
    if (!isUseful) return;
    // The union of the entries is the mask of bits that this box owns. For textures it is keep,
    // protect and exclude together; the choice replaces those and leaves the bits of other
    // controls alone.
    const unsigned group = std::reduce(modes.begin(), modes.end(), 0u, std::bit_or());
    m_showers.push_back([=, this] {
        // A combination that is not among the entries shows as the first item, but the setting
        // keeps it until the user picks one.
        const auto found = std::ranges::find(modes, m_settings.optimizeMode & group);
        combo->setCurrentIndex(found == modes.end() ? 0 : int(found - modes.begin()));
    });
    // Qt emits `activated` only for a choice by the user, so the shower's setCurrentIndex does not
    // come back here as an edit.
    connect(combo, &QComboBox::activated, this, [=, this](int index) {
        m_settings.optimizeMode = (m_settings.optimizeMode & ~group) | modes[size_t(index)];
        OnEdited();
    });
}

void CSettingsPanel::AddModeCheck(CDialogBuilder& b, Control id, unsigned label, unsigned mode) {
    unsigned& word = m_settings.optimizeMode;
    AddCheck(
        b, id, label, [&word, mode] { return word & mode; },
        [&word, mode](bool on) { word = on ? word | mode : word & ~mode; });
}

void CSettingsPanel::AddCheck(CDialogBuilder& b, Control id, unsigned label, Condition get,
                              std::function<void(bool)> set) {
    QCheckBox* check;
    b.Row().Check(id, label).Tip(label + kTip).As(check);
    m_showers.push_back([=] { check->setChecked(get()); });
    // `clicked` is not emitted by setChecked, so showing the settings does not count as a change
    // and cannot loop.
    connect(check, &QCheckBox::clicked, this, [=, this](bool on) {
        set(on);
        OnEdited();
    });
}

void CSettingsPanel::AddNumber(CDialogBuilder& b, Control id, CNumberField* field, Condition isUseful,
                               std::function<double()> get, std::function<void(double)> set) {
    b.Add(id, field);
    m_showers.push_back([=] {
        field->setEnabled(isUseful());
        field->SetValue(get());
    });
    // Entered comes from Commit and not from SetValue, so the refresh that follows an edit does
    // not set off another one.
    connect(field, &CNumberField::Entered, this, [=, this](double value) {
        set(value);
        OnEdited();
    });
}

const CBatchSettings& CSettingsPanel::GetSettings() {
    // A number may still be in the middle of typing when the caller asks. Committing it can emit
    // Changed before this method returns; a listener that calls back in here finds that field
    // already unmodified.
    for (CNumberField* field : findChildren<CNumberField*>()) field->Commit();
    return m_settings;
}

void CSettingsPanel::ShowSymetricEdges(std::optional<int> count) {
    // The row depends on the chosen symmetry, the label within it on the count. Without a count
    // the label keeps its place, so the rows below do not move when the number arrives.
    m_symetricEdges->parentWidget()->setVisible(m_settings.optimizeMode & kSymetryModes);
    m_symetricEdges->setVisible(count.has_value());
    if (count) m_symetricEdges->setText(ToQString(FormatString(TEXT_SYMMETRIC_EDGES, *count)));
}

void CSettingsPanel::RestoreDefaults() {
    // Assigns just the base part of the settings; what CBatchSettings itself adds is left as it
    // is. The fields follow through OnEdited.
    static_cast<CReductionSettings&>(m_settings) = {};
    OnEdited();
}

void CSettingsPanel::OnEdited() {
    // Done before Changed is emitted, so that listeners read export flags that fit the new mode.
    m_settings.exportFlags = GetExportFlags(m_settings.exportFlags, m_settings.optimizeMode);
    ShowSettings();
    Q_EMIT Changed();
}

void CSettingsPanel::ShowSettings() {
    for (const auto& show : m_showers) show();
}
