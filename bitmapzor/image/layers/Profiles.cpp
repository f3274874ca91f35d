/*
 * Converts between a list of named byte blocks and two attributes of a picture, one holding the
 * names and one the data. Both are records of their own, in which the same id joins a name to its
 * block.
 */
#include "bitmapzor/image/layers/Profiles.h"

#include "bitmapzor/image/layers/LayerBitmap.h"

std::vector<ImageProfile> GetProfiles(const CLayerBitmap& image) {
    std::vector<ImageProfile> profiles;
    CTagValue names, blocks;
    if (!image.GetImageAttribute(ATTRIBUTE_PROFILE_NAME, names, TAGDATA_CUSTOMDATA) ||
        !image.GetImageAttribute(ATTRIBUTE_PROFILE_DATA, blocks, TAGDATA_CUSTOMDATA))
        return profiles;
    // Ids count up from 0, and the first one without data ends the walk, so the ids must have no
    // gaps. Blocks of size 0 are skipped without ending it.
    for (uint32_t id = 0; blocks.GetCustomData().HasData(id); id++) {
        CString name;
        uint32_t size = 0;
        names.GetCustomData().GetString(id, name);
        const void* bytes = blocks.GetCustomData().GetCustomPtr(id, size);
        if (size > 0) profiles.push_back({ToUtf8(name), std::string(static_cast<const char*>(bytes), size)});
    }
    return profiles;
}

void SetProfiles(CLayerBitmap& image, const std::vector<ImageProfile>& profiles) {
    CCustomData names, blocks;
    // Numbering by position in the list gives the unbroken ids that GetProfiles relies on.
    for (uint32_t id = 0; id < profiles.size(); id++) {
        names.SetString(id, FromUtf8(profiles[id].name));
        blocks.SetBinary(id, profiles[id].bytes.data(), uint32_t(profiles[id].bytes.size()));
    }
    CTagValue value;
    value.SetCustomData(names);
    image.SetImageAttribute(ATTRIBUTE_PROFILE_NAME, value);
    value.SetCustomData(blocks);
    image.SetImageAttribute(ATTRIBUTE_PROFILE_DATA, value);
}
