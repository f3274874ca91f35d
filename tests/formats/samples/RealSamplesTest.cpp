/*
 * Reads a collection of model files from a folder outside the program and holds each against a row
 * of a table. A row states either how many faces, points, objects and materials the scene has, or
 * the result with which the reader refuses the file. The loop reads the file, compares the result
 * first, and goes on to the counts if there is a scene. Without the environment variable that
 * names the folder, the whole test is skipped.
 */
#include "tests/formats/FormatTest.h"

#include <array>

namespace {

// One row of the table. Sums and products in a row show how its total comes about: {2 * 6, 2 * 8,
// 2, 0} stands for two objects with 6 faces and 8 points each, so 12 faces, 16 points, 2 objects
// and no material. A row for a refused file leaves the counts at {}, which is four zeros that are
// not compared with anything.
struct Sample {
    // Relative to the "models" folder, with forward slashes. Upper and lower case matter on file
    // systems that tell them apart, as in "3ds/RotatingCube.3DS".
    const char* file;
    // The order has to match the array that the test builds from the scene, since the two are
    // compared element by element.
    std::array<int64_t, 4> counts; ///< faces, points, objects, materials
    // Rows for readable files can leave this out. Success does not mean that the file is whole:
    // "broken/index-out-of-range.obj" is expected to give 11 faces and 8 points, so a damaged file
    // may yield a scene with what could be read. Others, such as "broken/cut.lxo", have to be
    // refused with a particular result.
    IO_FILE_RESULT result = IO_SUCCESS;
};

// By folder, in the order of the alphabet; the damaged files last.
const Sample kSamples[] = {
    {"3ds/CameraRollAnimWithChildObject.3ds", {24, 52, 2, 0}},
    {"3ds/RotatingCube.3DS", {12, 26, 1, 0}},
    {"3ds/circle.3ds", {48, 120, 1, 1}},
    {"3ds/cube_hierarchy.3ds", {96, 64, 8, 3}},
    {"3ds/cube_with_diffuse_texture.3DS", {12, 32, 1, 1}},
    {"3ds/cube_with_texture_transformations.3ds", {12, 8, 1, 5}},
    {"3ds/p47d.3ds", {3500, 1931, 21, 23}},
    {"3ds/test1.3ds", {108, 288, 9, 3}},

    {"a3d/cube_with_vertexcolors.a3d", {}, IO_BAD_FORMAT},

    // Stored meshes, and the primitives that are built anew
    {"c4d/AutoSlice2.c4d", {2 * 6, 2 * 8, 2, 0}},
    {"c4d/C4D_Python_Offset_Path.c4d", {0, 203 + 1, 1, 0}},
    {"c4d/Cube_shadow.c4d", {251 + 20 + 6, 396 + 42 + 8 + 8, 7, 7}},
    {"c4d/Meshes_And_Primitives.c4d", {18, 20, 1, 0}},
    {"c4d/icon.c4d", {2638 + 612 + 1200 + 6, 2504 + 371 + 625 + 8, 7, 8}},
    {"c4d/py_field_modifier_readcolor_r20.c4d", {}, IO_CUSTOM_TEXT},
    {"c4d/py_generator_binary_kite_r20.c4d", {6, 8, 1, 3}},
    {"c4d/py_tag_cube_sin_r13.c4d", {6, 8, 1, 0}},
    {"c4d/py_tag_light_intensity_r13.c4d", {20 * 20, 21 * 21, 1, 0}},

    {"dxf/3dface.dxf", {28, 106, 1, 1}},
    {"dxf/POLI-ALL210_12.DXF", {1, 119, 31, 2}},
    {"dxf/PinkEggFromLW.dxf", {288, 266, 1, 1}},
    {"dxf/bin_dxf_r12.dxf", {0, 4, 1, 1}},
    {"dxf/lineTest.dxf", {2, 7, 2, 1}},
    {"dxf/wuson.dxf", {3732, 3205, 1, 1}},

    {"iv/StripAroundHole.iv", {}, IO_BAD_FORMAT},
    {"iv/array.iv", {}, IO_BAD_FORMAT},
    {"iv/bird.iv", {}, IO_BAD_FORMAT},
    {"iv/diamond.iv", {}, IO_BAD_FORMAT},
    {"iv/indexedFaceSet.iv", {}, IO_BAD_FORMAT},
    {"iv/indexedtrianglestripset.iv", {}, IO_BAD_FORMAT},
    {"iv/quadMesh.iv", {}, IO_BAD_FORMAT},
    {"iv/triangleStripSet.iv", {}, IO_BAD_FORMAT},

    {"kmz/doc.kmz", {}, IO_NO_INFORMATION},
    {"kmz/jinyi.kmz", {}, IO_CUSTOM_TEXT},
    {"kmz/model-macky.kmz", {}, IO_CUSTOM_TEXT},

    {"lwo/CellShader.lwo", {12, 16, 1, 1}},
    {"lwo/ConcavePolygon.lwo", {1, 64, 1, 1}},
    {"lwo/ModoExport_vertNormals.lwo", {288, 266, 1, 1}},
    {"lwo/Subdivision.lwo", {96, 98, 1, 1}}, // 24 patches, subdivided once
    {"lwo/UglyVertexColors.lwo", {1735, 1628, 1, 3}},
    {"lwo/bluewithcylindrictexz.lwo", {6, 8, 1, 1}},
    {"lwo/box0.5.lwo", {6, 8, 1, 1}},
    {"lwo/box0.lwo", {}, IO_CUSTOM_TEXT},
    {"lwo/box3-uv-layers.lwo", {1446, 1360, 3, 7}},
    {"lwo/boxuv.lwo", {6, 24, 1, 1}},
    {"lwo/concave_polygon.lwo", {1, 64, 1, 1}},
    {"lwo/earth_cylindrical_x.lwo", {288, 266, 1, 1}},
    {"lwo/earth_planar_z.lwo", {288, 266, 1, 1}},
    {"lwo/hierarchy.lwo", {306, 290, 4, 3}},
    {"lwo/ngon0.lwo", {1, 133, 1, 1}},
    {"lwo/uvtest.lwo", {16, 64, 1, 16}},

    {"lws/move_x.lws", {6, 8, 1, 1}},
    {"lws/move_x_oldformat_56.lws", {6, 8, 1, 1}},
    {"lws/move_x_post_offset_repeat.lws", {6, 8, 1, 1}},
    {"lws/move_xz_bezier.lws", {6, 8, 1, 1}},

    {"lxo/Bolo_Start.lxo", {1194, 1221, 2, 2}},
    {"lxo/Car_Start.lxo", {6072, 6672, 16, 6}},
    {"lxo/cube.lxo", {6, 8, 1, 0}},
    {"lxo/materials_design.lxo", {3916, 4650, 9, 8}},
    {"lxo/sphereWithVertMap.lxo", {288, 266, 1, 1}},
    {"lxo/testScene.lxo", {1536, 1544, 1, 4}},

    {"ma/InstancedShading.ma", {5 * 400 + 2 * 6, 5 * 382 + 2 * 8, 7, 3}},
    {"ma/UsdExportColorSetsTest.ma", {36, 48, 6, 6}},
    {"ma/cube.ma", {6, 8, 1, 1}},
    {"ma/referencedCube1.ma", {6, 8, 1, 1}},

    {"mb/AnimatedSpotlights.mb", {4 * 20 + 4 * 21, 4 * 33 + 4 * 21, 8, 1}},
    {"mb/MaxSimultaneousLights.mb", {7 * 400, 7 * 382, 7, 3}},
    {"mb/RiggedElf_meter.mb", {2312 + 6, 1267 + 8, 2, 1}},
    {"mb/physics.mb", {1234, 832, 8, 3}},
    {"mb/physics_2012.mb", {1234, 832, 8, 3}},

    {"obj/box_UTF16BE.obj", {6, 8, 1, 1}},
    {"obj/concave_polygon.obj", {1, 64, 1, 1}},
    {"obj/cornell_box_multimaterial.obj", {18, 72, 8, 5}},
    {"obj/cube with white spaces.obj", {6, 8, 1, 5}},
    {"obj/cube_mtllib_after_g.obj", {12, 8, 1, 1}},
    {"obj/cube_with_vertexcolors.obj", {12, 8, 1, 0}},
    {"obj/face_in_group_name_mid_file.obj", {2, 6, 2, 0}},
    {"obj/groups.obj", {2308, 1418, 15, 0}},
    {"obj/hundred_cubes.obj", {600, 800, 100, 3}},
    {"obj/issue-319-002.obj", {3, 20, 1, 0}},
    {"obj/jinyi.obj", {12, 227, 1, 1}},
    {"obj/lines_triangles_colors.obj", {6, 12, 3, 3}},
    {"obj/mtl filename with whitespace issue46.obj", {6, 24, 6, 1}},
    {"obj/mtllib-multiple-files-issue-112.obj", {1, 3, 1, 1}},
    {"obj/number_formats.obj", {1, 3, 1, 0}},
    {"obj/point_cloud.obj", {}, IO_NO_INFORMATION},
    {"obj/regr01.obj", {2710, 2108, 55, 12}},
    {"obj/shipquads.obj", {482, 480, 1, 1}},
    {"obj/skinned_anim_000001.obj", {3864, 3872, 1, 1}},
    {"obj/spider.obj", {1368, 762, 19, 5}},
    {"obj/spot_triangulated.obj", {5856, 2930, 1, 0}},
    {"obj/testmixed.obj", {6, 8, 1, 1}},
    {"obj/two_meshes_with_same_name.obj", {2, 4, 1, 0}},
    {"obj/wallhole.obj", {13, 92, 1, 0}},

    {"skp/2020.skp", {226, 931, 1, 8}},
    {"skp/CessnaBody.skp", {4751, 3496, 21, 13}},
    {"skp/ExtrudedCircle.skp", {53, 52, 1, 0}},
    {"skp/LiveComponent.skp", {534, 193, 9, 4}},
    {"skp/SU_File.skp", {32, 56, 1, 0}},
    {"skp/blank_v17.skp", {}, IO_NO_INFORMATION},
    {"skp/capilla_quiroz_v17.skp", {192, 346, 4, 10}},
    {"skp/case.1-no-logo.skp", {596, 653, 1, 0}},
    {"skp/face.skp", {1, 4, 1, 0}},
    {"skp/jinyi.skp", {24, 418, 3, 12}},
    {"skp/missing_material.skp", {}, IO_NO_INFORMATION},
    {"skp/ui-textured.skp", {5, 20, 5, 1}},
    {"skp/uv_tile_at.skp", {1, 4, 1, 1}},

    {"stl/3DSMaxExport.STL", {2000, 1042, 1, 0}},
    {"stl/Spider_ascii.stl", {1312, 722, 1, 0}},
    {"stl/cube_meshlab_binary.stl", {12, 8, 1, 0}},
    {"stl/cylinder.stl", {416, 210, 1, 0}},
    {"stl/landscape.stl", {32258, 16384, 1, 0}},
    {"stl/single_triangle_no_normal.stl", {1, 3, 1, 0}},
    {"stl/stl_empty_bin.stl", {}, IO_NO_INFORMATION},
    {"stl/triangle_with_empty_solid.stl", {1, 3, 1, 0}},
    {"stl/triangle_with_two_solids.stl", {2, 6, 2, 0}},
    {"stl/two_objects_mixed_case_names.stl", {24, 16, 2, 0}},

    {"truespace/molecule.cob", {512, 456, 4, 2}},
    {"truespace/spider_4_3_ascii.cob", {1368, 762, 1, 4}},
    {"truespace/spider_6_6.cob", {1368, 762, 1, 4}},

    {"vrml1/castle.wrl", {628, 753, 14, 9}},
    {"vrml1/concave.wrl", {1, 10, 1, 0}},
    {"vrml1/cones_gzip_compressed.wrl.gz", {162, 216, 24, 3}},
    {"vrml1/indexedfaceset.wrl", {140, 224, 28, 10}},
    {"vrml1/material_per_face_vertex.wrl", {6, 24, 3, 5}},
    {"vrml1/matrixtransform.wrl", {1632, 867, 3, 2}},
    {"vrml1/points.wrl", {}, IO_NO_INFORMATION},
    {"vrml1/shape_hints.wrl", {2200, 1188, 8, 2}},
    {"vrml1/switch.wrl", {1106, 602, 5, 3}},

    {"vrml97/HelloWorld.wrl", {544, 289, 1, 2}},
    {"vrml97/Wuson.wrl", {3732, 3205, 1, 0}},
    {"vrml97/castle.wrl", {628, 753, 14, 14}},
    {"vrml97/cones_gzipped_but_with_normal_extension.wrl", {162, 176, 4, 28}},
    {"vrml97/extrusion_concave_cap.wrl", {2, 16, 2, 4}},
    {"vrml97/inline_test.wrl", {}, IO_NO_INFORMATION},
    {"vrml97/proto_nested.wrl", {180, 240, 30, 30}},
    {"vrml97/smoothing_independent_of_faces_order-min.wrl", {16, 12, 2, 2}},

    {"x/BCN_Epileptic.X", {5126, 3014, 3, 0}},
    {"x/alley_skybox.x", {12, 24, 1, 1}},
    {"x/cube_on_plane.x", {1073, 598, 1, 2}},
    {"x/kwxport_test_cubewithvcolors.x", {12, 24, 1, 3}},
    {"x/skysphere.x", {760, 2280, 1, 1}}, // its mesh lists one of five materials
    {"x/test.x", {12, 24, 1, 1}},
    {"x/test_cube_compressed.x", {12, 24, 1, 1}},
    {"x/test_cube_text.x", {12, 24, 1, 1}},
    {"x/tiger.x", {602, 303, 1, 1}},

    {"xsi/jinyi.xsi", {12, 227, 1, 1}},
    {"xsi/meshExportXsi.xsi", {98, 118, 1, 1}},

    {"broken/chunk-longer-than-file.3ds", {12, 26, 1, 0}},
    {"broken/chunk-longer-than-file.lwo", {}, IO_BAD_FORMAT},
    {"broken/count-huge.cob", {384, 342, 3, 2}},
    {"broken/count-huge.stl", {416, 210, 1, 0}},
    {"broken/count-huge.x", {}, IO_BAD_FORMAT},
    {"broken/cut-in-a-number.obj", {}, IO_NO_INFORMATION},
    {"broken/cut-in-a-triangle.stl", {99, 88, 1, 0}},
    {"broken/cut-in-half.3ds", {1626, 1197, 14, 23}},
    {"broken/cut.kmz", {}, IO_BAD_FORMAT},
    {"broken/cut.lxo", {}, IO_BAD_FORMAT},
    {"broken/empty.obj", {}, IO_NO_INFORMATION},
    {"broken/index-out-of-range.3ds", {11, 25, 1, 0}},
    {"broken/index-out-of-range.lwo", {6, 23, 1, 1}},
    {"broken/index-out-of-range.obj", {11, 8, 1, 0}},
    {"broken/index-zero.obj", {1, 3, 1, 0}},
    {"broken/nan-and-inf.obj", {6, 8, 1, 1}},
    {"broken/nested-20000-deep.wrl", {}, IO_BAD_FORMAT},
    {"broken/picture.obj", {}, IO_NO_INFORMATION},
    {"broken/text-for-a-number.dxf", {2, 8, 2, 1}},
};

}

/// Files written by other programs, from "models" in the folder that OMBREVAX_SAMPLES names.
TEST_F(FormatTest, RealSamplesGiveTheirCountsOrTheirRefusal) {
    // The samples are looked up at run time, so the test can be built and started on a machine
    // that does not have them.
    const char* const samples = getenv("OMBREVAX_SAMPLES");
    // Ends the test here and reports it as skipped, neither passed nor failed, so nothing below
    // runs with a null pointer.
    if (!samples) GTEST_SKIP() << "OMBREVAX_SAMPLES is not set";
    for (const Sample& sample : kSamples) {
        // Adds the name of the file to the messages of all checks in this round; the checks
        // themselves would show nothing but numbers.
        SCOPED_TRACE(sample.file);
        // The variable is taken as UTF-8. With the value "/data" the row "obj/spider.obj" is read
        // from "/data/models/obj/spider.obj".
        const CRef<C3DScene> scene = Read(FromUtf8(std::string(samples) + "/models/" + sample.file));
        // `result` belongs to the fixture and is looked at right after Read, before the next round
        // reads another file. A mismatch is noted and the round goes on, so the counts of the same
        // file can still be reported.
        EXPECT_EQ(result, sample.result);
        // A scene has to come with success and with nothing else. Unlike the checks around it,
        // this one ends the whole test, so the rows that follow are not read. It compares with the
        // actual result and not with the expected one, so a wrong result that is consistent in
        // itself gets past it.
        ASSERT_EQ(bool(scene), result == IO_SUCCESS);
        // A refused file has no scene to count in. This also keeps the null reference away from
        // the calls below.
        if (!scene) continue;
        // Objects are counted as nodes with geometry, so other nodes of a scene do not enter the
        // number. "3ds/cube_hierarchy.3ds", for example, has to give 96 faces, 64 points, 8 such
        // nodes and 3 materials.
        const std::array<int64_t, 4> counts = {scene->GetFaceNbr(), scene->GetPointNbr(),
                                               scene->GetNodeNbr(nullptr, OBJECT_GEOMETRY), scene->GetMaterialNumber()};
        // Comparing whole arrays puts all four numbers into one message, which helps when a change
        // in a reader shifts several of them together. The loop goes on after a mismatch, so one
        // run lists each file whose counts differ.
        EXPECT_EQ(counts, sample.counts);
    }
}
