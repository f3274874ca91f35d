/*
 * Checks which values a material accepts and hands out, how a table finds materials by number,
 * name or content, how a map turns its settings into a matrix, and where it looks for its picture.
 * Materials are changed through pointers the table gave out, so its searches have to go by current
 * values. The picture test writes real files to a temporary folder, as the result depends on what
 * exists there.
 */
#include "tests/3dzor/scene/TestScenes.h"
#include "tests/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <numbers>

TEST(Materials, HaveDefaultsAndLimits) {
    C3DMaterial material;
    EXPECT_EQ(material.GetAmbientColor(), (CRGBColor{30, 30, 30, 255}));
    EXPECT_EQ(material.GetDiffuseFactor(), 1);
    EXPECT_FALSE(material.IsTransparent());
    material.SetDiffuseColor(0, {200, 100, 50, 255});
    material.SetDiffuseFactor(0, 0.5f);
    material.SetTransparencyFactor(0, 0.5f);
    // The factor scales the colour and the transparency becomes alpha: 200 * 0.5 = 100, and 255 *
    // 0.5 = 127.5 is cut to 127. The float form below gives 0.5 itself, not 127 / 255.
    EXPECT_EQ(material.GetDiffuseColor(0, true), (CRGBColor{100, 50, 25, 127}));
    float color[4];
    material.FloatGetDiffuseColor(0, color);
    EXPECT_FLOAT_EQ(color[0], 100 / 255.0f);
    EXPECT_FLOAT_EQ(color[3], 0.5f);
    // Values out of range move to the nearest limit instead of being refused: 1.5 becomes 1, -1
    // becomes 0 and an angle of 4 becomes pi.
    material.SetAmbientFactor(0, 1.5f);
    material.SetBumpFactor(0, -1);
    material.SetSmoothAngle(0, 4);
    EXPECT_EQ(material.GetAmbientFactor(), 1);
    EXPECT_EQ(material.GetBumpFactor(), 0);
    EXPECT_EQ(material.GetSmoothAngle(), std::numbers::pi_v<float>);
    EXPECT_EQ(material.AddMaterialMap(L"", 0, MAP_DIFFUSE, PROJECTION_UV), nullptr);
    EXPECT_EQ(material.AddMaterialMap(L"a.png", 0, MapType(6), PROJECTION_UV), nullptr);
}

TEST(Materials, AreFoundByWhatTheyAreNow) {
    CMaterials table;
    EXPECT_EQ(table.FindByID(7), nullptr);
    // Number 0 exists in a new table already, and so it adds to the count of 3 below.
    EXPECT_FALSE(table.FindByID(0)->GetName().IsEmpty());
    C3DMaterial* first = table.CreateNewMaterial();
    C3DMaterial* second = table.CreateNewMaterial();
    first->SetName(L"First");
    first->SetDiffuseColor(0, {1, 2, 3, 255});
    EXPECT_EQ(table.FindByName(L"First"), first);
    EXPECT_EQ(table.FindByName(L"Second"), nullptr);
    C3DMaterial probe;
    probe.SetDiffuseColor(0, {1, 2, 3, 255});
    // The second argument decides whether names count. The probe has first's colour but not its
    // name.
    EXPECT_EQ(table.Find(probe, false), first);
    EXPECT_EQ(table.Find(probe, true), nullptr);
    *second = *first;
    // The assignment gave second the same colour and name, but not the number. With first
    // recoloured, second is the one match left; a search by remembered colours would return the
    // wrong material.
    first->SetDiffuseColor(0, {9, 9, 9, 255});
    EXPECT_EQ(table.Find(probe, false), second);
    EXPECT_NE(second->GetMaterialID(), first->GetMaterialID());

    CMaterials other;
    C3DMaterial* same = other.CreateNewMaterial(second->GetMaterialID());
    // COPY_MISSING adds first but leaves same alone, whose number is taken already: number 0, same
    // and first make 3. Without it, same is overwritten and gets the name that second had taken
    // from first.
    other.CopyMaterials(table, CMaterials::COPY_MISSING);
    EXPECT_EQ(other.GetCount(), 3);
    EXPECT_NE(same->GetName(), L"First");
    other.CopyMaterials(table, 0);
    EXPECT_EQ(same->GetName(), L"First");
    table.RemoveMaterial(second->GetMaterialID());
    EXPECT_EQ(table.Find(probe, false), nullptr);
    EXPECT_EQ(table.CreateNewMaterial(first->GetMaterialID()), first);
}

TEST(MaterialMap, TransformsTextureCoordinates) {
    CMaterialMap map(L"a.png", 0, MAP_DIFFUSE, PROJECTION_PLANAR);
    C4x4TMatrix<float> matrix;
    map.GetMatrix(0, matrix);
    EXPECT_EQ(matrix, C4x4TMatrix<float>());
    map.SetTranslation(0, {1.0f, 0.0f, 0.0f});
    map.Translate(0, {1.0f, 5.0f, 0.0f});
    map.SetScale(0, {2.0f, 1.0f, 1.0f});
    map.Scale(0, {2.0f, 1.0f, 1.0f});
    // The shifts have added up to (2, 5, 0) and the scales have multiplied to 2 * 2 = 4.
    // Exchanging the first two axes gives the shift (5, 2, 0) and puts the 4 in column 1.
    map.SwapCoordinates(1);
    map.GetMatrix(0, matrix);
    EXPECT_EQ(matrix.GetColumn(3), C3DTVector<float>(5, 2, 0));
    EXPECT_EQ(matrix.GetColumn(1), C3DTVector<float>(4, 0, 0));
    map.SetHPBRotation(0, {0.1f, 0.2f, 0.3f});
    C3DTVector<float> angles;
    map.GetHPBRotation(0, angles);
    EXPECT_LT(Distance(angles, {0.1f, 0.2f, 0.3f}), 1e-6);
}

TEST(MaterialMap, FindsItsImage) {
    const TemporaryFolder folder;
    const CRef<C3DScene> scene(new C3DScene);
    scene->SetFilename(CFileNameSpec(folder.File("scenes/x.obj"), 0));
    const CString beside = folder.Write("scenes/wood.png", "1"), elsewhere = folder.Write("library/steel.png", "2");
    folder.Write("scenes/tex/inner.png", "3");
    // A path that fits with its folder goes before a bare name: body\wood.png has to lead here,
    // not to the wood.png beside the scene.
    const CString body = folder.Write("library/body/wood.png", "4");
    const CString besideModel = folder.Write("scenes/x.fbm/brick.png", "5");
    scene->AddTexturePath(folder.File("library"));
    // Without an extension the content decides: photo starts like a PNG file and is found, key
    // does not and is not.
    const CString unnamed = folder.Write("scenes/photo", "\x89PNG");
    folder.Write("scenes/key", "BMI 24");
    create_symlink("key", folder.Path() / "scenes/key.png");
    create_directory(folder.Path() / "scenes/folder.png");
    const struct {
        const wchar_t* name;
        CString found;
    } cases[] = {
        {L"wood.png", beside}, // next to the scene
        {L"D:\\old\\tex\\Wood.png", beside},
        {L"tex\\steel.png", elsewhere},
        {L"body\\wood.png", body},
        {L"C:\\old\\brick.png", besideModel},
        {L"photo", unnamed},
        {L"key", {}},
        {L"key.png", {}},
        {L"folder.png", {}},
        {L"missing.png", {}},
        {L"", {}},
    };
    for (const auto& c : cases) {
        CMaterialMap map;
        map.SetFileName(c.name);
        EXPECT_EQ(map.GetBitmapPath(scene.Get()), c.found) << ToUtf8(c.name);
    }
    CMaterialMap map;
    // Given a folder to start from, the map keeps a relative name with forward slashes.
    map.SetFileName(folder.File("scenes/tex/inner.png"), scene->GetFilepath());
    EXPECT_EQ(map.GetFileName(), L"./tex/inner.png");
}
