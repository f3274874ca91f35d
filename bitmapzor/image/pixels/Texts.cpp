#include "platform/core/TextTable.h"

// The names of the types of bitmaps.

namespace {

constexpr TextEntry kTexts[] = {
    {7239, L"CMYK Channel (32 bits)", L"Canal CMJN (32 bits)"},
    {7255, L"Gray channel (8 bits)", L"Canal de gris (8 bits)"},
    {7261, L"Indexed RGB channel (%d colors)", L"Canal RVB indexé (%d couleurs)"},
    {7360, L"RGB Channel (24 bits)", L"Canal RVB (24 bits)"},
    {7375, L"Bitmap (unknown type)", L"Image (type inconnu)"},
    {7860, L"RGBA Channel (32 bits)", L"Canal RVBA (32 bits)"},
    {7861, L"Gray channel with alpha", L"Canal de gris avec alpha"},
    {7862, L"RGB Channel (16 bits)", L"Canal RVB (16 bits)"},
    {7863, L"Monochrome channel (1 bits/pixel)", L"Canal monochrome (1 bit/pixel)"},
    {7864, L"Alpha channel (8 bits)", L"Canal alpha (8 bits)"},
    {7865, L"Z-Buffer channel (32 bits)", L"Canal de profondeur (32 bits)"},
    {7866, L"Material channel", L"Canal des matériaux"},
    {7867, L"Objects channel", L"Canal des objets"},
    {7868, L"UV Channel", L"Canal UV"},
    {7869, L"Normals channel", L"Canal des normales"},
    {7870, L"Real color channel", L"Canal des couleurs réelles"},
    {7871, L"Coverage channel", L"Canal de couverture"},
    {7872, L"Coverage channel (16 bits)", L"Canal de couverture (16 bits)"},
    {7873, L"Background color channel", L"Canal de la couleur de fond"},
    {7874, L"Material color channel", L"Canal de la couleur des matériaux"},
    {7875, L"Transparency channel", L"Canal de transparence"},
    {7876, L"Velocity channel", L"Canal de vitesse"},
    {7877, L"Weight channel", L"Canal des poids"},
    {7878, L"Gray channel (16 bits)", L"Canal de gris (16 bits)"},
};
const CTextTable table(kTexts);

}
