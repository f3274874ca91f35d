#pragma once

#include "engine/window/optimizer/ModelLevels.h"

#include <QWidget>

class CPartsTree;
class CSettingsPanel;
class QBoxLayout;
class QPushButton;
class QTabWidget;

/// The sheet beside the view: the settings, which are remembered, the choice of what is reduced, and the buttons that
/// end the window. It holds the model and its optimizer.
class COmbrevaxSheet : public QWidget {
    Q_OBJECT
public:
    /// `saves` says whether applying writes a file.
    COmbrevaxSheet(CRef<C3DScene> model, bool saves);

    CModelLevels& GetLevels() { return m_levels; }
    CSceneOptimizer& GetOptimizer() { return m_levels.GetOptimizer(); }
    CLevelRecipe GetRecipe();
    /// See CSettingsPanel.
    void ShowSymetricEdges(std::optional<int> count);

    /// Makes the sheet narrower.
    void StackButtons();
    /// Nothing can be changed while levels are computed; one of them can be applied once they are there.
    void SetState(bool isComputing, bool canApply);

Q_SIGNALS:
    void RecipeChanged();
    void Applied();
    void Cancelled();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* MakeSettingsPage();
    QWidget* MakePartsPage();

    CModelLevels m_levels;
    CPartsTree* m_parts;
    CSettingsPanel* m_settings = nullptr;
    QTabWidget* m_tabs;
    QPushButton* m_apply;
    QBoxLayout* m_buttons;
    bool m_hasSelection = false;
};
