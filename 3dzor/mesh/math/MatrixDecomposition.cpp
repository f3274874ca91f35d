/*
 * Splits an affine matrix into translation, stretch, rotation and mirror sign, puts it together
 * again, and re-expresses matrices under axis-swap codes. Decompose has GetEigen find the stretch
 * axes, derives the rotation from them row by row, lets CompleteFrame fill in what a flattening
 * matrix leaves open, and has AlignAxes pick one of the equivalent stretch frames. Recompose
 * multiplies the parts back in the order given with the struct. AdjustMatrix and SwapMatrix stand
 * apart and only move or negate elements.
 */
#include "3dzor/mesh/math/MatrixDecomposition.h"

#include "3dzor/mesh/math/Geometry.h"

#include <algorithm>
#include <utility>

namespace {

using CVector = C3DTVector<double>;

struct CEigen {
    double values[3];
    CVector vectors[3]; // a right-handed frame
};

/// Eigenvalues and vectors of a symmetric matrix by Jacobi rotations.
CEigen GetEigen(double (&s)[3][3]) {
    CEigen eigen{{}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    // What single precision cannot tell from zero must not turn the axes of equal stretch factors.
    const double noise = 1e-7 * (std::abs(s[0][0]) + std::abs(s[1][1]) + std::abs(s[2][2]));
    for (int r = 0; r < 3; r++)
        for (int c = 0; c < 3; c++)
            if (r != c && std::abs(s[r][c]) < noise) s[r][c] = 0;

    // A rotation that clears one pair can bring back another, so the sweeps repeat until all three
    // are exactly zero, or 20 have run.
    for (int sweep = 0; sweep < 20 && (s[0][1] != 0 || s[0][2] != 0 || s[1][2] != 0); sweep++) {
        for (const auto& [p, q] : {std::pair(0, 1), std::pair(0, 2), std::pair(1, 2)}) {
            // Snapping to zero keeps the division below from dividing by zero and lets the loop
            // reach its exact end condition.
            if (std::abs(s[p][q]) < 1e-300) {
                s[p][q] = s[q][p] = 0;
                continue;
            }
            const double theta = (s[q][q] - s[p][p]) / (2 * s[p][q]);
            // Of the two possible tangents this is the smaller, so no rotation exceeds 45 degrees.
            // For a block with 2 on the diagonal and 1 beside it, theta = 0 and t = 1, which gives
            // the eigenvalues 1 and 3.
            const double t = (theta < 0 ? -1 : 1) / (std::abs(theta) + std::sqrt(theta * theta + 1));
            const double c = 1 / std::sqrt(t * t + 1), sine = t * c;
            // The remaining index: 3 - 0 - 2 = 1 for the pair (0, 2).
            const int r = 3 - p - q;
            const double spq = s[p][q], srp = s[r][p], srq = s[r][q];
            s[p][p] -= t * spq, s[q][q] += t * spq;
            s[p][q] = s[q][p] = 0;
            s[r][p] = s[p][r] = c * srp - sine * srq;
            s[r][q] = s[q][r] = sine * srp + c * srq;
            const CVector vp = eigen.vectors[p], vq = eigen.vectors[q];
            // The same rotation is applied to the axes, so they stay orthonormal and right-handed.
            // Values are not sorted: values[i] belongs to vectors[i].
            eigen.vectors[p] = vp * c - vq * sine;
            eigen.vectors[q] = vp * sine + vq * c;
        }
    }
    for (int i = 0; i < 3; i++) eigen.values[i] = s[i][i];
    return eigen;
}

/// Names and points the axes so that the frame turns as little as possible.
void AlignAxes(CEigen& eigen) {
    const CEigen old = eigen;
    // Below the least trace a rotation can have, -1, so the first candidate is always taken.
    double best = -4;
    int order[3] = {0, 1, 2};
    do {
        // The cyclic orders (0, 1, 2), (1, 2, 0) and (2, 0, 1) are even. An odd order mirrors the
        // frame and needs an odd number of negated axes to make up for it, which leaves 24 of the
        // 48 candidates.
        const bool odd = (order[1] - order[0] + 3) % 3 != 1;
        for (int signs = 0; signs < 8; signs++) {
            const double sign[3] = {signs & 1 ? -1.0 : 1.0, signs & 2 ? -1.0 : 1.0, signs & 4 ? -1.0 : 1.0};
            if ((sign[0] * sign[1] * sign[2] < 0) != odd) continue; // would be left-handed
            // The trace of a rotation is 1 + 2 cos(angle), so the largest trace means the smallest
            // turn. The margin below keeps the earlier candidate on a tie, beginning with the
            // unchanged frame, so rounding does not decide.
            double trace = 0;
            for (int i = 0; i < 3; i++) trace += sign[i] * old.vectors[order[i]][i];
            if (trace <= best + 1e-9) continue;
            best = trace;
            for (int i = 0; i < 3; i++) {
                eigen.values[i] = old.values[order[i]];
                eigen.vectors[i] = old.vectors[order[i]] * sign[i];
            }
        }
    } while (std::next_permutation(order, order + 3));
}

/// Completes the rows after the first `known` ones to a right-handed frame near the one given.
void CompleteFrame(CVector (&rows)[3], int known, const CVector (&near)[3]) {
    // Nothing is known when the matrix flattens everything. Rows equal to the eigenvectors then
    // make the rotation the identity.
    if (known == 0) {
        std::copy(near, near + 3, rows);
        return;
    }
    if (known == 1) {
        for (int i = 1; i < 3; i++) {
            // Takes the part of a given axis perpendicular to the known row. If near[1] leaves 0.5
            // or less, it is almost parallel to that row, and near[2], at right angles to it,
            // leaves at least 0.86.
            rows[1] = near[i] - rows[0] * Dot(near[i], rows[0]);
            if (rows[1].Length() > 0.5) break;
        }
        rows[1].Normalize();
    }
    rows[2] = Cross(rows[0], rows[1]);
}

}

void Decompose(const C4x4TMatrix<float>& m, _MatrixDecomposition& parts) {
    // M = S Q: the stretch S has the eigenvectors of M Mt, with the roots of its eigenvalues.
    double square[3][3];
    for (int r = 0; r < 3; r++)
        for (int c = 0; c < 3; c++) {
            square[r][c] = 0;
            for (int k = 0; k < 3; k++) square[r][c] += double(m[r][k]) * m[c][k];
        }
    CEigen eigen = GetEigen(square);

    double stretch[3];
    int order[3] = {0, 1, 2};
    // Rounding can push a zero eigenvalue slightly below zero, which the root would not survive.
    for (int i = 0; i < 3; i++) stretch[i] = std::sqrt(std::max(0.0, eigen.values[i]));
    std::stable_sort(order, order + 3, [&](int a, int b) { return stretch[a] > stretch[b]; });

    // Q takes each row onto its eigenvector; directions that M flattens are free.
    CVector rows[3], vectors[3];
    int known = 0;
    for (int i = 0; i < 3; i++) vectors[i] = eigen.vectors[order[i]];
    // Sorting may have permuted the axes oddly. An eigenvector may be negated freely, but it must
    // happen before the rows are derived from it.
    const bool leftHanded = Dot(Cross(vectors[0], vectors[1]), vectors[2]) < 0;
    if (leftHanded) vectors[2] = -vectors[2];
    // Mt times an eigenvector is its row of Q times the stretch, so normalizing leaves the row.
    // Only directions above a millionth of the largest stretch count: 3, 1, 0 gives known = 2, and
    // a zero matrix gives 0.
    for (; known < 3 && stretch[order[known]] > 1e-6 * stretch[order[0]]; known++) {
        for (int c = 0; c < 3; c++)
            for (int r = 0; r < 3; r++) rows[known][c] += m[r][c] * vectors[known][r];
        rows[known].Normalize();
    }
    // A mirroring matrix yields left-handed rows; the sign turns the product below into a proper
    // rotation. diag(-2, 1, 1) gives scale (2, 1, 1), rotation diag(1, -1, -1) and sign -1. With
    // fewer than three known rows the completed frame is right-handed, so no sign is needed.
    parts.determinantSign = known == 3 && m.Determinant() < 0 ? -1 : 1;
    if (known < 3) CompleteFrame(rows, known, vectors);

    C4x4TMatrix<float> rotation, scaleRotation;
    for (int r = 0; r < 3; r++)
        for (int c = 0; c < 3; c++) {
            double sum = 0;
            for (int i = 0; i < 3; i++) sum += vectors[i][r] * rows[i][c];
            rotation[r][c] = float(sum * parts.determinantSign);
        }
    // The stretches go back in unsorted order, to match eigen.vectors rather than the sorted
    // `vectors`.
    for (int i = 0; i < 3; i++) eigen.values[i] = stretch[i];
    AlignAxes(eigen);
    for (int r = 0; r < 3; r++)
        for (int c = 0; c < 3; c++) scaleRotation[r][c] = float(eigen.vectors[r][c]);

    parts.translation = m.GetColumn(3);
    parts.scale = {eigen.values[0], eigen.values[1], eigen.values[2]};
    parts.rotation = rotation;
    parts.scaleRotation = scaleRotation;
}

C4x4TMatrix<float> Recompose(const _MatrixDecomposition& parts) {
    const C4x4TMatrix<float> turn(parts.scaleRotation);
    C4x4TMatrix<float> result, turnBack;
    if (!turn.GetInverse(turnBack)) return result;
    // The translation can go in first because the later factors have none and multiply on the
    // right.
    result.SetTranslation(parts.translation);
    result *= turnBack;
    result.Scale(parts.scale);
    result *= turn * C4x4TMatrix<float>(parts.rotation);
    result.Scale(parts.determinantSign, parts.determinantSign, parts.determinantSign);
    return result;
}

C4x4TMatrix<float> AdjustMatrix(unsigned code, const C4x4TMatrix<float>& m) {
    C4x4TMatrix<float> result = m;
    int a, b, negated, none;
    if (GetXYZSwap(code & 7, a, b, none)) {
        // Whole rows change places, so the translation is swapped with them; the columns are
        // swapped only in the upper three rows.
        std::swap(result.m[a], result.m[b]);
        for (int r = 0; r < 3; r++) std::swap(result[r][a], result[r][b]);
    }
    if (GetXYZSwap(code & 0x70, a, b, negated)) {
        for (int i = 0; i < 4; i++) {
            // The diagonal element would be negated by both its row and its column, so it keeps
            // its sign.
            if (i == negated) continue;
            result[negated][i] = -result[negated][i];
            if (i < 3) result[i][negated] = -result[i][negated];
        }
    }
    return result;
}

C4x4TMatrix<float> SwapMatrix(unsigned code, const C4x4TMatrix<float>& m) {
    C4x4TMatrix<float> result = m;
    int a, b, negated, none;
    if ((code & 7) != 0) {
        // A swap part that is not valid returns the matrix unchanged, without trying the negation.
        if (!GetXYZSwap(code & 7, a, b, none)) return result;
        // Only the translation changes rows; the axes are exchanged as whole columns on the next
        // line.
        std::swap(result[a][3], result[b][3]);
        for (auto& row : result.m) std::swap(row[a], row[b]);
    }
    if (GetXYZSwap(code & 0x70, a, b, negated)) {
        result[negated][3] = -result[negated][3];
        for (auto& row : result.m) row[negated] = -row[negated];
    }
    return result;
}
