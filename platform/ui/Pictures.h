#pragma once

#include <QIcon>
#include <QImage>

// Our pictures are SVG files, found by number. A library lists its own in a resource file (each with a name of its
// own), anywhere in its folders:
//
//     <RCC><qresource prefix="/pictures"><file alias="5009">folder.svg</file></qresource></RCC>
//
// What is drawn in "currentColor" takes the colour of the desktop's text, so that it is legible on a light ground and
// on a dark one. Other colours stay; choose middle tones.

bool HasPicture(unsigned id);
/// The size that the file states; empty for an unknown number.
QSize GetPictureSize(unsigned id);
/// Sharp at every size and scale, and follows the palette when that changes. Null for an unknown number.
QIcon LoadPicture(unsigned id);
/// The picture centred in `size` pixels (by default its own) on a transparent ground, with `ink` (by default the
/// colour of text) for "currentColor". Null for an unknown number.
QImage RenderPicture(unsigned id, QSize size = {}, QColor ink = {});
