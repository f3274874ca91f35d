/*
 * Pairs each TEXT_PIXELS constant listed here with the name of a type of bitmap, in English and
 * then in French. The entries are constant data, and one table object is built over them at static
 * initialization. Both names are local to this file.
 */
#include "bitmapzor/image/pixels/Texts.h"

#include "platform/core/TextTable.h"

// The names of the types of bitmaps.

namespace {

// The indexed name has a %d for the number of colours: both languages must keep it, as a
// printf-style format reads one argument for each. Being constexpr, the array is ready before the
// constructor of the table runs.
constexpr TextEntry kTexts[] = {
    {TEXT_PIXELS_CMYK, L"CMYK Channel (32 bits)", L"Canal CMJN (32 bits)"},
    {TEXT_PIXELS_GRAY, L"Gray channel (8 bits)", L"Canal de gris (8 bits)"},
    {TEXT_PIXELS_INDEXED, L"Indexed RGB channel (%d colors)", L"Canal RVB indexé (%d couleurs)"},
    {TEXT_PIXELS_RGB, L"RGB Channel (24 bits)", L"Canal RVB (24 bits)"},
    {TEXT_PIXELS_UNKNOWN, L"Bitmap (unknown type)", L"Image (type inconnu)"},
    {TEXT_PIXELS_RGBA, L"RGBA Channel (32 bits)", L"Canal RVBA (32 bits)"},
    {TEXT_PIXELS_GRAY_ALPHA, L"Gray channel with alpha", L"Canal de gris avec alpha"},
    {TEXT_PIXELS_RGB16, L"RGB Channel (16 bits)", L"Canal RVB (16 bits)"},
    {TEXT_PIXELS_MONOCHROME, L"Monochrome channel (1 bits/pixel)", L"Canal monochrome (1 bit/pixel)"},
    {TEXT_PIXELS_ALPHA, L"Alpha channel (8 bits)", L"Canal alpha (8 bits)"},
    {TEXT_PIXELS_DEPTH, L"Z-Buffer channel (32 bits)", L"Canal de profondeur (32 bits)"},
    {TEXT_PIXELS_MATERIAL, L"Material channel", L"Canal des matériaux"},
    {TEXT_PIXELS_OBJECTS, L"Objects channel", L"Canal des objets"},
    {TEXT_PIXELS_UV, L"UV Channel", L"Canal UV"},
    {TEXT_PIXELS_NORMALS, L"Normals channel", L"Canal des normales"},
    {TEXT_PIXELS_REAL_COLOR, L"Real color channel", L"Canal des couleurs réelles"},
    {TEXT_PIXELS_COVERAGE, L"Coverage channel", L"Canal de couverture"},
    {TEXT_PIXELS_COVERAGE16, L"Coverage channel (16 bits)", L"Canal de couverture (16 bits)"},
    {TEXT_PIXELS_BACKGROUND, L"Background color channel", L"Canal de la couleur de fond"},
    {TEXT_PIXELS_MATERIAL_COLOR, L"Material color channel", L"Canal de la couleur des matériaux"},
    {TEXT_PIXELS_TRANSPARENCY, L"Transparency channel", L"Canal de transparence"},
    {TEXT_PIXELS_VELOCITY, L"Velocity channel", L"Canal de vitesse"},
    {TEXT_PIXELS_WEIGHT, L"Weight channel", L"Canal des poids"},
    {TEXT_PIXELS_GRAY16, L"Gray channel (16 bits)", L"Canal de gris (16 bits)"},
};
// Takes the array alone, so there is no count to keep in step when an entry is added.
const CTextTable table(kTexts);

}
