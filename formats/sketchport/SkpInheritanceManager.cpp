/*
 * Keeps a stack in which each frame is a copy of the one below, overlaid with what the group or
 * instance says itself. Questions therefore look at the top alone, and `Pop` brings back the
 * former state.
 */
#include "formats/sketchport/SkpInheritanceManager.h"

#include "zortools/foundation/text/UserTexts.h"

void CSkpInheritanceManager::Frame::Take(const std::wstring& ownName, skp::Index ownMaterial) {
    if (!ownName.empty()) name = ownName;
    if (ownMaterial != skp::kNone) material = ownMaterial;
}

CSkpInheritanceManager::Frame& CSkpInheritanceManager::Push(const skp::Placement& placement) {
    // Asked before the push, since the answer depends on how deep the stack is.
    const bool isHidden = IsHidden(placement);
    m_frames.push_back(m_frames.back());
    m_frames.back().hidden |= isHidden;
    return m_frames.back();
}

void CSkpInheritanceManager::PushInstance(skp::Index placement) {
    const skp::Placement& instance = m_model.placements[placement];
    const skp::Definition& definition = m_model.definitions[instance.definition];
    Frame& frame = Push(instance);
    // The definition goes first, so that the instance's own name and material win over it.
    frame.Take(definition.name, definition.material);
    frame.Take(instance.name, instance.material);
}

void CSkpInheritanceManager::PushGroup(skp::Index placement, int number) {
    const skp::Placement& group = m_model.placements[placement];
    Frame& frame = Push(group);
    // Replaces the inherited name even when the group has none.
    frame.name = FormatString(L"%s %d", L"Group", number);
    frame.Take(group.name, group.material);
}

skp::Index CSkpInheritanceManager::GetMaterial(const skp::Face& face, skp::Side side) const {
    const skp::Index own = face.GetMaterial(side);
    return own != skp::kNone ? own : GetMaterial();
}
