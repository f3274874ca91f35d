#pragma once

#include "platform/core/Text.h"
#include "platform/skp/Model.h"

/// Of what stands in no group or component.
inline const CString kNameOfModel = L"Default";

/// What the content of a group or component takes from all that stands around it, while a reader walks down and up.
class CSkpInheritanceManager {
public:
    explicit CSkpInheritanceManager(const skp::Model& model) : m_model(model) {}

    /// Each push goes with one `Pop`. `number` is the group's place among the groups beside it.
    void PushInstance(skp::Index placement);
    void PushGroup(skp::Index placement, int number);
    void Pop() { m_frames.pop_back(); }

    /// Of the nearest element that has one; a group without a name is called by its number.
    const CString& GetName() const { return m_frames.back().name; }
    bool IsHidden() const { return m_frames.back().hidden; }
    /// Whether the element itself is, among all that stands around it.
    bool IsHidden(const skp::Element& element) const { return m_model.IsHidden(element, m_frames.size() > 1); }
    /// For faces without their own.
    skp::Index GetMaterial() const { return m_frames.back().material; }
    skp::Index GetMaterial(const skp::Face& face, skp::Side side) const;

private:
    struct Frame {
        CString name = kNameOfModel;
        skp::Index material = skp::kNone;
        bool hidden = false;

        void Take(const std::wstring& ownName, skp::Index ownMaterial);
    };
    Frame& Push(const skp::Placement& placement);

    const skp::Model& m_model;
    std::vector<Frame> m_frames{1};
};
