#pragma once

#include "3dzor/mesh/faces/FaceList.h"

/// A face that stands in no mesh: it keeps its corners, flags, material and data whatever becomes of the list that it
/// was copied from (see CFaceList::CopyTo).
class CSingleFace : public CFace {
public:
    explicit CSingleFace(const CFaceList& layoutFrom);
    CSingleFace(const CSingleFace&) = delete;
    CSingleFace& operator=(const CSingleFace&) = delete;

    /// Starts over without corners, with the kinds of data that the list's faces have.
    void SetList(const CFaceList& layoutFrom);

private:
    CRef<CFaceList> m_own; // of this one face
};
