#pragma once

#include "zortools/foundation/text/Units.h"

namespace dxf {

/// By the number that $INSUNITS gives them.
constexpr _UNIT_MODE kUnits[] = {UNIT_UNDEFINED,  UNIT_INCH,       UNIT_FOOT,  UNIT_MILE,
                                 UNIT_MILLIMETER, UNIT_CENTIMETER, UNIT_METER, UNIT_KILOMETER};

/// The codes of groups. Many mean something else in each kind of entity.
enum Code {
    KEYWORD = 0,
    VERSION = 1,
    NAME = 2,
    VARIABLE_TEXT = 3,
    LINE_TYPE = 6,
    LAYER = 8,
    VARIABLE = 9,
    POINT = 10,     ///< its x, and from 11 on that of further points
    NEXT_AXIS = 10, ///< from the code of an x to that of its y, and on to its z
    COLOR = 62,
    VERTICES_FOLLOW = 66,
    ON_PAPER = 67, ///< 1 for what belongs to the printed sheet, not to the model
    FLAGS = 70,
    NORMAL = 210, ///< of the plane that a flat entity lies in
    TRUE_COLOR = 420,

    VARIABLE_NUMBER = 70,
    TABLE_SIZE = 70,

    INSERT_SCALE = 41, ///< and the two that follow
    INSERT_COLUMN_STEP = 44,
    INSERT_ROW_STEP = 45,
    INSERT_ANGLE = 50,
    INSERT_COLUMNS = 70,
    INSERT_ROWS = 71,

    POLYLINE_POINT_COUNT = 71,
    POLYLINE_FACE_COUNT = 72,
    POLYLINE_ROWS = 71, ///< of a grid; the columns follow
    POLYLINE_FITTED_ROWS = 73,
    VERTEX_CORNER = 71, ///< and the three that follow

    MESH_NUMBER = 90,
    MESH_FACES = 93, ///< begins that list; edges and creases come next
    MESH_CREASES = 95,
};

enum PolylineFlags {
    POLYLINE_CLOSED = 1,
    POLYLINE_FITTED = 4,
    POLYLINE_3D = 8,
    POLYLINE_GRID = 16,
    POLYLINE_CLOSED_ACROSS = 32,
    POLYLINE_FACES = 64
};
constexpr int LAYER_FROZEN = 1;
enum VertexFlags { VERTEX_CONTROLS_FIT = 16, VERTEX_3D = 32, VERTEX_IS_POINT = 64, VERTEX_OF_FACES = 128 };

}
