/*
 * Declares one function for each kind of item that a scene is put together from. A caller passes
 * the same writer throughout and feeds returned ids into later calls, for instance from a light to
 * its material, or from a locator and a video still to an image map.
 */
#pragma once

#include "formats/formatpack/modo/chunks/LxoEntry.h"
#include "formats/formatpack/modo/chunks/LxoRecords.h"

// Declared only, as references need no more; code that uses a writer itself includes its header.
class LxoWriter;

// One item each, with its channels in the order that files have them. Those that others link to return their id.

// Transforms
void WriteTranslationItem(LxoWriter& out, const LxoLink& owner, const IffVector& position);
void WriteRotationItem(LxoWriter& out, const LxoLink& owner, const IffVector& angles, std::string_view order = "yzx");
void WriteScaleItem(LxoWriter& out, const LxoLink& owner, const IffVector& factors);
/// A mesh or a group.
uint32_t WriteLinkedItem(LxoWriter& out, std::string_view type, std::string_view name, uint32_t layer, uint32_t parent,
                         bool isHidden = false, bool isRendered = false);

uint32_t WriteCameraItem(LxoWriter& out, const LxoCameraRecord& camera, std::string_view name);
// Takes the id that WriteLightItem returned for the same record.
void WriteLightMaterialItem(LxoWriter& out, const LxoLightRecord& light, uint32_t lightId);
uint32_t WriteLightItem(LxoWriter& out, const LxoLightRecord& light);

uint32_t WriteRendererItem(LxoWriter& out, const LxoRenderRecord& settings, const LxoLink& locator, bool shortForm);
void WriteOutputItem(LxoWriter& out, const LxoRenderRecord& settings, const LxoLink& parent, std::string_view name,
                     std::string_view effect);
void WriteSceneItem(LxoWriter& out);
/// Without a record it has no channels.
void WriteShaderItem(LxoWriter& out, std::string_view name, const LxoLink& parent, const LxoShaderRecord* shader);

uint32_t WriteEnvironmentItem(LxoWriter& out, const LxoEnvironmentRecord& environment);
// The sun is the id of a light, and overcast selects the fixed colors.
void WriteSkyItem(LxoWriter& out, const LxoLink& parent, uint32_t sun, float disc, bool overcast, float opacity);
void WriteGradientItem(LxoWriter& out, const LxoLink& parent, const LxoEnvironmentRecord& environment);

uint32_t WriteMaskItem(LxoWriter& out, const LxoLink& parent, std::string_view tag, std::string_view tagType);
void WriteMaterialItem(LxoWriter& out, const LxoLink& parent, const LXtMaterial& material);
// The material is the name that the fur's own is built from, not an id.
void WriteFurItem(LxoWriter& out, const LxoLink& parent, const LxoFurRecord& fur, const std::string& material);

void WriteConstantItem(LxoWriter& out, const LxoLink& parent, const IffVector& color, std::string_view effect);
/// The short form has neither axis nor repeats.
uint32_t WriteLocatorItem(LxoWriter& out, const LxoTextureLayerRecord& layer, std::string_view uvMap, bool shortForm);
// Both ids come from earlier calls: the locator from WriteLocatorItem, the still from
// WriteVideoStillItem.
void WriteImageMapItem(LxoWriter& out, const LxoTextureLayerRecord& layer, const LxoLink& parent, uint32_t locator,
                       uint32_t videoStill);
// The format is taken from the path's ending; the file itself isn't opened.
uint32_t WriteVideoStillItem(LxoWriter& out, std::string_view path);
