#pragma once

#include "engine/reduction/batch/BatchSettings.h"

#include <QWidget>

#include <functional>

class CDialogBuilder;
class CNumberField;
class QLabel;

/// What a model gives the settings to work on.
struct CModelFeatures {
    bool materialBoundaries = true, textures = true, textureSeams = true, colours = true, normals = true;
    bool selection = true, hiddenObjects = true;
};

/// Settings that were kept from another model: its distances mean nothing for the next.
CBatchSettings RecallSettings(const CCustomData& record);

/// The settings of a reduction, but for its levels and files.
class CSettingsPanel : public QWidget {
    Q_OBJECT
public:
    enum Control : unsigned {
        kBorders = 100,
        kMaterials,
        kTextures,
        kColours,
        kNormals,
        kSymmetry,
        kSelection,
        kCompactFaces,
        kPreventFlips,
        kAutoStop,
        kLockPoints,
        kTextureTolerance,
        kColourTolerance,
        kNormalTolerance,
        kSymmetryTolerance,
        kLimitsError,
        kLargestError,
        kHealSeams,
        kMergesPoints,
        kMergeDistance,
        kMergeFlat,
        kHiddenObjects,
        kDefaults,
        kKeepSection,
        kQualitySection,
        kToleranceSection,
        kBeforeSection,
        kSymetricEdges,
    };

    /// Settings that the model has no use for are disabled. A wide panel has two columns.
    CSettingsPanel(const CBatchSettings& settings, const CModelFeatures& model, bool isWide);

    /// The settings it was given, as the user has changed them; that includes a number that is being typed.
    const CBatchSettings& GetSettings();
    /// How many edges of the model have their mirror image; without a number, nothing is shown.
    void ShowSymetricEdges(std::optional<int> count);

Q_SIGNALS:
    void Changed();

private:
    using Condition = std::function<bool()>;

    void AddKeepSection(CDialogBuilder& b, const CModelFeatures& model);
    void AddQualitySection(CDialogBuilder& b);
    void AddToleranceSection(CDialogBuilder& b, const CModelFeatures& model, bool isUnfolded);
    void AddBeforeSection(CDialogBuilder& b, const CModelFeatures& model, bool isUnfolded);

    /// Each item of the combo box stands for some bits of the mode word.
    void AddModes(CDialogBuilder& b, Control id, unsigned label, const std::vector<unsigned>& modes, bool isUseful);
    void AddModeCheck(CDialogBuilder& b, Control id, unsigned label, unsigned mode);
    void AddCheck(CDialogBuilder& b, Control id, unsigned label, Condition get, std::function<void(bool)> set);
    void AddNumber(CDialogBuilder& b, Control id, CNumberField* field, Condition isUseful, std::function<double()> get,
                   std::function<void(double)> set);
    void RestoreDefaults();
    void OnEdited();
    void ShowSettings();

    CBatchSettings m_settings;
    QLabel* m_symetricEdges = nullptr;
    std::vector<std::function<void()>> m_showers; // one for each control
};
