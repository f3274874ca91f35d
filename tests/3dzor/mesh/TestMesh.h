/*
 * Builds small meshes for tests and carries objects to bytes and back. GetCorners returns faces in
 * the nested form that MakeFaces takes, so the two can be compared directly. Store and Load run an
 * object's Serialize over a file in memory, and LoadDamaged passes altered copies of stored bytes
 * through Load.
 */
#pragma once

#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "zortools/foundation/containers/ArchiveEx.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <vector>

using Corners = std::vector<std::vector<int>>;

template <class Faces = CFaceList> CRef<Faces> MakeFaces(const Corners& faces) {
    CRef<Faces> list(new Faces);
    list->SetSize(int(faces.size()), 3);
    CFace face;
    // GetFace ends the loop by returning false behind the last face. SetCorners writes through
    // `face` into the list and may change the number of corners from the 3 set above.
    for (unsigned i = 0; list->GetFace(i, face); i++) face.SetCorners(faces[i]);
    return list;
}

inline CRef<C3DPointList> MakePoints(std::initializer_list<C3DTPoint<float>> points) {
    CRef<C3DPointList> list(new C3DPointList);
    for (const auto& point : points) list->Add(point);
    return list;
}

/// Points that only their number matters of.
inline CRef<C3DPointList> MakePoints(int count) {
    CRef<C3DPointList> list(new C3DPointList);
    list->SetSize(count);
    return list;
}

/// A flat grid of size x size quads with corners (0, 0) to (size, size).
inline void MakeGrid(int size, CRef<CFaceList>& faces, CRef<C3DPointList>& points) {
    faces = CRef(new CFaceList);
    points = MakePoints((size + 1) * (size + 1));
    // Points run row by row: for size 2 there are three in a row, and point 5 lies at (2, 1, 0).
    for (int i = 0; i < points->GetSize(); i++)
        *points->ElementAt(i) = C3DTPoint<float>(i % (size + 1), i / (size + 1), 0);
    faces->SetSize(size * size, 4);
    CFace face;
    for (int i = 0; i < size * size; i++) {
        // Rows have one point more than quads. For size 2, quad 3 starts at 3 / 2 * 3 + 3 % 2 = 4
        // and gets the corners 4, 5, 8, 7, going round its edge.
        const int corner = i / size * (size + 1) + i % size;
        faces->GetFace(unsigned(i), face);
        face.SetQuadrangle(corner, corner + 1, corner + size + 2, corner + size + 1);
    }
}

inline Corners GetCorners(const CFaceList& faces) {
    Corners all;
    for (size_t i = 0; i < size_t(faces.GetSize()); i++) {
        const auto corners = faces.GetCorners(i);
        all.emplace_back(corners.begin(), corners.end());
    }
    return all;
}

template <class Object> std::vector<std::byte> Store(Object& object) {
    CMemFile file;
    CArchiveEx ar(&file, CArchive::store);
    object.Serialize(ar);
    // The archive buffers what is written, so it must be closed before the bytes are taken from
    // the file.
    ar.Close();
    return {file.GetBytes().begin(), file.GetBytes().end()};
}

template <class Object> void Load(Object& object, std::span<const std::byte> bytes) {
    CMemFile file(bytes);
    CArchiveEx ar(&file, CArchive::load);
    object.Serialize(ar);
}

/// Loading every shortened and damaged form of a stream must end, with an object or with an exception.
template <class Object> void LoadDamaged(const std::vector<std::byte>& bytes) {
    // Tells whether the object was loaded. Exceptions of other types are not caught and so fail
    // the test.
    const auto load = [](std::span<const std::byte> damaged) {
        CRef<Object> object(new Object);
        try {
            Load(*object, damaged);
            return true;
        } catch (const CArchiveException&) {
            return false;
        } catch (const CFileException&) { // from records of further data
            return false;
        }
    };
    // Each cut must throw, so this suits only streams whose last byte is needed.
    for (size_t length = 0; length < bytes.size(); length++)
        EXPECT_FALSE(load(std::span(bytes).first(length))) << "cut to " << length;
    std::vector<std::byte> damaged = bytes;
    for (size_t i = 0; i < bytes.size(); i++) {
        // Flips the lowest bit, the highest bit and all bits in turn: 0x05 becomes 0x04, 0x85 and
        // 0xFA.
        for (const auto bits : {std::byte(1), std::byte(0x80), std::byte(0xFF)}) {
            damaged[i] ^= bits;
            // The result is ignored, because a changed byte can still make a valid stream.
            load(damaged);
            // Restores the byte, so that each trial differs from the original in one place.
            damaged[i] = bytes[i];
        }
    }
}
