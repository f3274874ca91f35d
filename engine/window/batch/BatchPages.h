#pragma once

#include "3dzor/viewer/export/3DDlgFormatSelection.h"
#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/batch/BatchSources.h"
#include "zortools/ui/dialogs/DefaultDlg.h"

#include <QWizardPage>

#include <optional>

class CSettingsPanel;
class QAbstractButton;
class QComboBox;
class QLabel;
class QLineEdit;
class QListWidget;

/// What the pages of the wizard fill in.
struct CBatchPlan {
    _BatchOmbrevaxOptions options; ///< with the selected files
    CBatchSettings settings;
    std::optional<CBatchSources> sources = {}; ///< none before the search

    /// The settings for the run: among selected files, a relative folder of results counts from theirs.
    CBatchSettings GetRunSettings() const;
};

/// A selection of files, or a folder.
class CSourcesPage : public QWizardPage {
    Q_OBJECT
public:
    enum Control : unsigned { kSelection = 500, kSelect, kDirectory, kFolder, kBrowse, kFiles, kCount, kSubfolders };

    explicit CSourcesPage(CBatchPlan& plan);
    void initializePage() override { Search(); }
    bool isComplete() const override;
    bool validatePage() override;

private:
    void Select();
    void Update();
    void UpdateAndSearch();
    void Search();

    CBatchPlan& m_plan;
    QAbstractButton *m_selection, *m_directory, *m_subfolders;
    QLineEdit* m_folder;
    QListWidget* m_files;
    QLabel* m_count;
    bool m_isSearched = false;
};

/// The levels and the settings.
class CLevelsPage : public QWizardPage {
    Q_OBJECT
public:
    enum Control : unsigned { kLevels = 520, kUnit, kUnderstood };

    explicit CLevelsPage(CBatchPlan& plan);
    bool isComplete() const override { return !ReadLevels().empty(); }
    bool validatePage() override;

private:
    /// None when one of them is no level.
    std::vector<double> ReadLevels() const;
    bool IsShare() const;
    void Update();

    CBatchPlan& m_plan;
    QLineEdit* m_levels;
    QComboBox* m_unit;
    QLabel* m_understood;
    CSettingsPanel* m_settings;
};

/// Folder, format and names of the results.
class CResultsPage : public QWizardPage, private CDefaultDlg {
    Q_OBJECT
public:
    enum Control : unsigned {
        kIntoFolder = 540,
        kFolder,
        kBrowse,
        kBeside,
        kSuffix,
        kLog,
        kExample,
        kTree,
        kIntoEach,
        kEach
    };

    explicit CResultsPage(CBatchPlan& plan);
    void initializePage() override;
    bool isComplete() const override { return m_isComplete; }
    /// Asks before files are replaced.
    bool validatePage() override;

private:
    void BuildDialog(CDialogBuilder& b) override;
    void InitData(CCustomData& data) override;
    void ExchangeData() override { m_format.ExchangeData(); }
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;
    void TakeFormat();
    void Update();

    CBatchPlan& m_plan;
    QAbstractButton *m_intoFolder, *m_tree, *m_intoEach, *m_beside, *m_log;
    QLineEdit *m_folder, *m_each, *m_suffix;
    C3DDlgFormatSelection m_format;
    QLabel* m_example;
    bool m_isComplete = false;
};
