/*
 * Supplies the name of the 3D view and the messages it shows in place of a picture, in English and
 * French.
 */
#include "platform/core/TextTable.h"

namespace {

// `3DViewWidget.cpp` has the same numbers in an enum, so change both together.
constexpr TextEntry kTexts[] = {
    {9900, L"3D view", L"Vue 3D"},
    {9901, L"The model cannot be shown, as OpenGL 3.3 is missing.\nYou can still reduce and save it.",
     L"Le modèle ne peut pas être affiché, car OpenGL 3.3 est absent.\nVous pouvez tout de même le réduire et "
     L"l'enregistrer."},
    {9902, L"The model is too large for the graphics card.\nYou can still reduce and save it.",
     L"Le modèle est trop grand pour la carte graphique.\nVous pouvez tout de même le réduire et l'enregistrer."},
    {9903, L"This model has no faces to show.", L"Ce modèle n'a aucune face à montrer."},
};
const CTextTable kTable(kTexts);

}
