/*
 * Gives a copied face storage of its own: a private list of one face, which inherits the source's
 * layout before it gets its size and is bound to this object.
 */
#include "3dzor/mesh/faces/SingleFace.h"

CSingleFace::CSingleFace(const CFaceList& layoutFrom) : m_own(new CFaceList(nullptr, true)) { SetList(layoutFrom); }

void CSingleFace::SetList(const CFaceList& layoutFrom) {
    m_own->RemoveAll();
    m_own->Inherit(layoutFrom);
    m_own->SetSize(1, 3);
    m_own->GetFace(0, *this);
}

void CFaceList::CopyTo(unsigned i, CSingleFace& face) const {
    face.SetList(*this);
    if (CFace source; GetFace(i, source)) face.Copy(source);
}

void CFaceList::CopyFrom(unsigned i, const CSingleFace& face) { CopyFace(i, face); }
