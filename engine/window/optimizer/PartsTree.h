#pragma once

#include "engine/window/optimizer/ModelLevels.h"
#include "zortools/ui/controls/tree/CustomTree.h"

/// The objects and materials of a model, which outlives it. A face is reduced while both its object and its material
/// are checked. A material opens its textures in an image viewer, which belongs to the window.
class CPartsTree : public CCustomTree {
    Q_OBJECT
public:
    explicit CPartsTree(const CModelLevels& model);

    CLeftOut GetLeftOut() const;
    /// Whether the faces of some object have several materials.
    bool HasMaterialBoundaries() const { return m_hasMaterialBoundaries; }

Q_SIGNALS:
    /// Once for each action of the user.
    void Changed();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void DoubleClick(HTREEITEM item, unsigned hitFlags) override;
    void ShowRightMenu(HTREEITEM item, unsigned hitFlags) override;
    void BeginCheckStateChange() override { ++m_changeDepth; }
    void EndCheckStateChange() override;

private:
    HTREEITEM AddPart(HTREEITEM group, const CString& name, int image, bool isHidden = false);
    const C3DMaterial* GetMaterial(HTREEITEM item) const;
    CStringArray FindTextures(HTREEITEM item) const;
    void ShowTextures(HTREEITEM item);

    const CModelLevels& m_model;
    std::vector<HTREEITEM> m_objects;
    std::vector<std::pair<uint32_t, HTREEITEM>> m_materials;
    bool m_hasMaterialBoundaries = false;
    int m_changeDepth = 0;
};
