/*
 * Builds a tree with one group for the materials that faces use and one for the model's objects,
 * and turns its check marks into a list of what to leave out. Item handles are kept beside
 * material ids, or in the order of the model's objects, and lookups go through these lists, not
 * through the texts of the items. Changes of check marks are bracketed by a depth counter, and the
 * signal goes out when the outermost bracket closes. Double click, menu and Enter share one way to
 * the image viewer.
 */
#include "engine/window/optimizer/PartsTree.h"

#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/Pictures.h"
#include "engine/window/optimizer/Texts.h"
#include "platform/ui/Pictures.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QKeyEvent>
#include <QMenu>
#include <QPainter>

namespace {

QIcon MakeSwatch(const C3DMaterial& material) {
    constexpr int kSize = 32;
    float diffuse[4] = {1, 1, 1, 1};
    material.FloatGetDiffuseColor(0, diffuse);
    // Components outside 0 to 1 are clamped, because `fromRgbF` takes them as something other than
    // an ordinary colour.
    const auto part = [&](int i) { return std::clamp(diffuse[i], 0.0f, 1.0f); };
    QPixmap swatch(kSize, kSize);
    swatch.fill(Qt::transparent);
    QPainter painter(&swatch);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::gray, 2));
    painter.setBrush(QColor::fromRgbF(part(0), part(1), part(2)));
    // The margin of 3 leaves room for the outline, which is 2 wide and reaches 1 beyond the
    // ellipse.
    painter.drawEllipse(swatch.rect().adjusted(3, 3, -3, -3));
    painter.end();
    return swatch;
}

}

CPartsTree::CPartsTree(const CModelLevels& model) : CCustomTree(TreeCheckBoxes | TreeNoEdit), m_model(model) {
    setAccessibleName(Text(TEXT_PARTS_NAME));
    if (QPalette colors = palette(); colors.color(QPalette::Base).lightness() < 128) {
        colors.setColor(QPalette::Window, Qt::darkGray); // from which styles take the outline of an empty check box
        setPalette(colors);
    }
    const std::vector<const C3DSceneNode*> nodes = model.GetObjects();
    std::set<uint32_t> used;
    for (const C3DSceneNode* node : nodes) {
        const C3DFaceList* const faces = ObjectAs<C3DGeomObject>(node->GetBaseObject())->GetFaceList();
        const std::span<const uint32_t> materials = faces ? faces->GetMaterials() : std::span<const uint32_t>();
        for (size_t face = 0; face < materials.size(); ++face) {
            // Only the first face of each run of equal materials goes on, which spares the set a
            // lookup for every face.
            if (face > 0 && materials[face] == materials[face - 1]) continue;
            used.insert(materials[face]);
            // A run that starts after face 0 means a second material in this object. Materials 4,
            // 4, 7 set the flag at face 2, while one object all in 4 and another all in 7 leave it
            // false.
            m_hasMaterialBoundaries |= face > 0;
        }
    }

    // The materials come first, as there are fewer of them.
    HTREEITEM group = nullptr;
    // The set yields the ids in ascending order. An id for which the model has no material gets no
    // item, so it can never be reported as left out.
    for (const uint32_t id : used)
        if (const C3DMaterial* material = model.GetModel().GetMaterialByID(id)) {
            // The group is created with the first material found, so a model without materials
            // shows no empty group.
            if (!group) group = AddPart(nullptr, UiText(TEXT_ALL_MATERIALS), -1);
            m_materials.emplace_back(id, AddPart(group, material->GetName(), AddIcon(MakeSwatch(*material))));
        }
    group = AddPart(nullptr, UiText(TEXT_ALL_OBJECTS), -1);
    const int image = AddIcon(LoadPicture(PICTURE_OBJECT));
    // Each object gets an item, hidden ones too, because the position in `m_objects` must remain
    // the index in `GetObjects`.
    for (const C3DSceneNode* node : nodes)
        m_objects.push_back(AddPart(group, node->GetName(), image, node->IsFlagSet(NODE_HIDDEN)));
    for (group = GetRootItem(); group; group = GetNextSiblingItem(group)) Expand(group, true);
}

// The name is completed first, so that a hidden object without a name shows the placeholder inside
// the text for hidden parts. Every part starts checked, so nothing is left out at first.
HTREEITEM CPartsTree::AddPart(HTREEITEM group, const CString& name, int image, bool isHidden) {
    const CString shown = name.IsEmpty() ? LoadStringW(TEXT_UNNAMED) : name;
    const HTREEITEM item = InsertItem(isHidden ? FormatString(TEXT_HIDDEN_PART, shown) : shown, group);
    SetItemImage(item, image, image);
    SetCheck(item, TreeChecked, false);
    return item;
}

// Objects are reported by index and materials by id. The group items are not consulted, only the
// parts below them.
CLeftOut CPartsTree::GetLeftOut() const {
    CLeftOut leftOut;
    for (size_t i = 0; i < m_objects.size(); ++i)
        if (IsCheck(m_objects[i]) == TreeUnchecked) leftOut.objects.insert(i);
    for (const auto& [id, item] : m_materials)
        if (IsCheck(item) == TreeUnchecked) leftOut.materials.insert(id);
    return leftOut;
}

/// Null for an item that stands for something else.
const C3DMaterial* CPartsTree::GetMaterial(HTREEITEM item) const {
    for (const auto& [id, itsItem] : m_materials)
        if (itsItem == item) return m_model.GetModel().GetMaterialByID(id);
    return nullptr;
}

/// The files that are there, each picture before its opacity.
CStringArray CPartsTree::FindTextures(HTREEITEM item) const {
    CStringArray files;
    const C3DMaterial* const material = GetMaterial(item);
    for (const MapType type : {MAP_DIFFUSE, MAP_AMBIENT, MAP_SPECULAR, MAP_TRANSPARENCY, MAP_BUMP})
        if (const CMaterialMap* map = material ? material->GetMaterialMap(type) : nullptr)
            for (const bool isAlpha : {false, true})
                if (const CString file = map->GetBitmapPath(&m_model.GetModel(), isAlpha);
                    !file.IsEmpty() && !std::ranges::count(files, file))
                    files.Add(file);
    return files;
}

void CPartsTree::ShowTextures(HTREEITEM item) {
    const CStringArray files = FindTextures(item);
    if (files.IsEmpty()) return;
    // A viewer that is still open is used again. A closed one deletes itself, so the search then
    // finds none and another is created.
    auto* viewer = window()->findChild<C2DFrameViewer*>();
    if (!viewer) {
        viewer = new C2DFrameViewer(window());
        viewer->setAttribute(Qt::WA_DeleteOnClose);
        viewer->Create();
    }
    unsigned flags = OPENFILE_ADD | OPENFILE_MAKE_CURRENT;
    // `std::exchange` hands the first file both flags and leaves `OPENFILE_ADD` for the rest, so
    // the first picture stays current while the others are added.
    for (const CString& file : files) viewer->OpenFile({file, 0}, std::exchange(flags, OPENFILE_ADD));
    viewer->show();
    viewer->activateWindow();
}

void CPartsTree::DoubleClick(HTREEITEM item, unsigned hitFlags) {
    // Hits elsewhere, such as on the check box, open nothing.
    if (hitFlags & (TreeHitIcon | TreeHitLabel)) ShowTextures(item);
}

void CPartsTree::ShowRightMenu(HTREEITEM item, unsigned) {
    if (!GetMaterial(item)) return;
    QMenu menu(this);
    menu.addAction(Text(TEXT_SHOW_TEXTURES))->setEnabled(!FindTextures(item).IsEmpty());
    if (menu.exec(GetMenuPoint(item))) ShowTextures(item);
}

void CPartsTree::keyPressEvent(QKeyEvent* event) {
    const HTREEITEM caret = GetCaretItem();
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return ShowTextures(caret);
    if (event->key() != Qt::Key_Space || !caret) return CCustomTree::keyPressEvent(event);
    // The item with the caret decides for the whole selection, so a mixed selection ends up
    // uniform. It is set by itself as well, since it need not be selected.
    const _TreeCheckState state = IsCheck(caret) == TreeChecked ? TreeUnchecked : TreeChecked;
    BeginCheckStateChange();
    UserCheckItem(caret, state);
    for (HTREEITEM item = GetFirstSelectedItem(); item; item = GetNextSelectedItem(item)) UserCheckItem(item, state);
    EndCheckStateChange();
}

void CPartsTree::EndCheckStateChange() {
    // Pairs may be nested: depth 1, then 2, back to 1 without a signal, and `Changed` at 0. Every
    // call needs its `BeginCheckStateChange`, or the count misses 0.
    if (--m_changeDepth == 0) Q_EMIT Changed();
}
