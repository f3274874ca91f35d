/*
 * Builds the tabs with the settings and the parts of the model, and the two buttons that end the
 * window. Stored settings fill the panel at the start; a change there is stored again and then
 * announced, and a change in the parts tree is announced alike. Whoever hears `RecipeChanged`
 * calls `GetRecipe`, which puts both pages together. The levels come first in construction,
 * because the tree and the settings page are made from them.
 */
#include "engine/window/optimizer/OmbrevaxSheet.h"

#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/SettingsPanel.h"
#include "engine/window/optimizer/PartsTree.h"
#include "engine/window/optimizer/Texts.h"
#include "platform/core/Prompt.h"
#include "platform/core/Settings.h"
#include "platform/ui/Controls.h"
#include "platform/ui/DialogBuilder.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTabBar>
#include <QTabWidget>

namespace {

constexpr wchar_t kSection[] = L"settings", kSettings[] = L"optimizerSettings", kFlags[] = L"sceneOptimizationMode";

CBatchSettings LoadSettings() {
    std::vector<std::byte> bytes;
    CCustomData record;
    if (GetProfileBinary(kSection, kSettings, bytes)) record.SetData(bytes);
    CBatchSettings settings = RecallSettings(record);
    // Only this one bit is taken from the stored flags. Where nothing is stored the default is the
    // bit itself, so the setting starts switched on.
    settings.hiddenNodes = GetProfileInt(kSection, kFlags, SCENEOPTIMIZER_HIDDEN_NODES) & SCENEOPTIMIZER_HIDDEN_NODES;
    return settings;
}

void SaveSettings(const CBatchSettings& settings) {
    const CCustomData record = settings.GetRecord();
    WriteProfileBinary(kSection, kSettings, {record.GetData().begin(), record.GetData().end()});
    WriteProfileInt(kSection, kFlags, int(settings.GetOptimizerFlags()));
}

/// Has room for the scroll bar, too.
class CSettingsArea : public QScrollArea {
public:
    // Asks the content for its width and the base class only for the height, so that long settings
    // scroll downwards and not sideways.
    QSize sizeHint() const override {
        return {widget()->sizeHint().width() + verticalScrollBar()->sizeHint().width(),
                QScrollArea::sizeHint().height()};
    }
};

bool HasSelectedPoints(const C3DSceneNode* node) {
    const C3DPointList* const points = ObjectAs<C3DGeomObject>(node->GetBaseObject())->GetPointList();
    return points &&
           std::ranges::any_of(points->GetPoints(), [](const auto& point) { return point.IsFlagSet(POINT_SELECTED); });
}

}

COmbrevaxSheet::COmbrevaxSheet(CRef<C3DScene> model, bool saves)
    : m_levels(std::move(model)), m_parts(new CPartsTree(m_levels)), m_tabs(new QTabWidget) {
    MarkAsHost(this);
    m_tabs->setDocumentMode(true);
    m_tabs->setUsesScrollButtons(false);
    m_tabs->addTab(MakeSettingsPage(), Text(TEXT_SETTINGS_TAB));
    m_tabs->addTab(MakePartsPage(), Text(TEXT_PARTS_TAB));
    connect(m_tabs, &QTabWidget::currentChanged, this, [this] {
        // With the focus on the tab bar it stays there, so that the arrow keys can go on from tab
        // to tab.
        if (m_parts->isVisible() && !m_tabs->hasFocus()) m_parts->setFocus();
    });
    m_tabs->tabBar()->installEventFilter(this);

    const unsigned applyText = saves ? TEXT_APPLY_AND_SAVE : TEXT_APPLY;
    m_apply = new QPushButton(Text(applyText));
    m_apply->setToolTip(Text(applyText + kTip));
    Highlight(*m_apply);
    auto* cancel = new QPushButton(Text(TEXT_CANCEL));
    SetControlId(m_apply, IDOK);
    SetControlId(cancel, IDCANCEL);
    for (QPushButton* button : {m_apply, cancel}) button->setMinimumHeight(fontMetrics().height() * 9 / 4);
    connect(m_apply, &QPushButton::clicked, this, &COmbrevaxSheet::Applied);
    connect(cancel, &QPushButton::clicked, this, &COmbrevaxSheet::Cancelled);

    m_buttons = new QHBoxLayout;
    const int margin = fontMetrics().height() * 3 / 4;
    m_buttons->setContentsMargins(margin, 0, margin, margin);
    m_buttons->addWidget(cancel);
    m_buttons->addWidget(m_apply, 1);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, margin / 2, 0, 0);
    layout->addWidget(m_tabs);
    layout->addLayout(m_buttons);
}

/// The key of a tab leads into its page, also when that is in front already.
bool COmbrevaxSheet::eventFilter(QObject* watched, QEvent* event) {
    // The event itself goes on to the tab bar, which switches the page. The queued call runs after
    // that, so `currentWidget` is the new page, and its focus proxy hands the focus on to a
    // control.
    if (event->type() == QEvent::Shortcut)
        QMetaObject::invokeMethod(
            this, [this] { m_tabs->currentWidget()->setFocus(Qt::ShortcutFocusReason); }, Qt::QueuedConnection);
    return QWidget::eventFilter(watched, event);
}

QWidget* COmbrevaxSheet::MakeSettingsPage() {
    const std::vector<const C3DSceneNode*> objects = m_levels.GetObjects();
    // Kept for `GetRecipe`, which drops the selection modes without it.
    m_hasSelection = std::ranges::any_of(objects, HasSelectedPoints);
    const C3DScene& model = m_levels.GetModel();
    const auto hasAny = [&](const auto& fits) {
        return std::ranges::any_of(WalkGeometry(model, OBJECT_POLYGON), fits);
    };
    // A texture that is projected counts as a texture but has no seams: without coordinates
    // `textures` may be true while `textureSeams` is false.
    const CModelFeatures features{
        .materialBoundaries = m_parts->HasMaterialBoundaries(),
        .textures = GetOptimizer().ContainUVWInfo() || HasTextures(model),
        .textureSeams = GetOptimizer().ContainUVWInfo(),
        .colours = GetOptimizer().ContainVCInfo(),
        .normals = GetOptimizer().ContainNormalInfo() ||
                   hasAny([&](const auto& met) { return HasSmoothAngle(*met.object, model); }),
        .selection = m_hasSelection,
        .hiddenObjects = hasAny([](const auto& met) { return met.node->IsFlagSet(NODE_HIDDEN); })};
    // The stored settings go in before the signal is connected, so filling the panel neither saves
    // nor announces them.
    m_settings = new CSettingsPanel(LoadSettings(), features, false);
    connect(m_settings, &CSettingsPanel::Changed, this, [this] {
        SaveSettings(m_settings->GetSettings());
        Q_EMIT RecipeChanged();
    });

    auto* area = new CSettingsArea;
    area->setFrameShape(QFrame::NoFrame);
    // The area takes no focus of its own; what is sent to the page lands on the control named as
    // its proxy below.
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(m_settings);
    area->setFocusProxy(FindControl(m_settings, CSettingsPanel::kBorders));
    return area;
}

QWidget* COmbrevaxSheet::MakePartsPage() {
    auto* page = new QWidget;
    CDialogBuilder(*page).Row().Paragraph(TEXT_PARTS_HINT).Row().Add(0, m_parts).Grow().Tall();
    page->setFocusProxy(m_parts);
    connect(m_parts, &CPartsTree::Changed, this, &COmbrevaxSheet::RecipeChanged);
    return page;
}

CLevelRecipe COmbrevaxSheet::GetRecipe() {
    CLevelRecipe recipe{m_settings->GetSettings(), m_parts->GetLeftOut()};
    // Cleared in this copy alone: the panel and the stored settings keep the modes for a model
    // that has selected points.
    if (!m_hasSelection) recipe.settings.optimizeMode &= ~kSelectionModes; // remembered from another model
    return recipe;
}

void COmbrevaxSheet::ShowSymetricEdges(std::optional<int> count) { m_settings->ShowSymetricEdges(count); }

void COmbrevaxSheet::StackButtons() {
    // Apply was added last, so it ends up on top.
    m_buttons->setDirection(QBoxLayout::BottomToTop);
    layout()->invalidate(); // or it still asks for the width from before
}

void COmbrevaxSheet::SetState(bool isComputing, bool canApply) {
    // Cancel stays usable in either state.
    m_tabs->setEnabled(!isComputing);
    m_apply->setEnabled(canApply);
}
