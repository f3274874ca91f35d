/*
 * Reads and writes the attributes of a picture's record, with the attribute table deciding which
 * codes exist, what type each is stored as and which ones the user sees. Reads look up the row,
 * fetch the value, format it if it is an Exif one and convert it to the wanted type; writes
 * convert to the row's type before they touch the record. The walk, the tags and
 * InitAttributeTable share one sorted list of visible rows, built once on first use. File name and
 * frame numbers are kept as ordinary attributes in the same record.
 */
#include "bitmapzor/image/layers/LayerBitmap.h"

#include "bitmapzor/image/exif/ExifFormat.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/tags/Tags.h"

namespace {

// The list holds pointers into the attribute table, so the rows must stay where they are for as
// long as the program runs. It is not sorted again later, even if the labels would then read
// differently.
const std::vector<const _AttributeInfo*>& GetVisibleAttributesInOrder() {
    static const auto order = [] {
        std::vector<const _AttributeInfo*> rows;
        for (const _AttributeInfo& row : GetAttributeTable())
            if (!(row.flags & ATTRIBUTE_IS_HIDDEN)) rows.push_back(&row);
        // Rows of one group whose labels differ at most in case keep their order from the table,
        // because the sort is stable.
        std::ranges::stable_sort(rows, [](const _AttributeInfo* a, const _AttributeInfo* b) {
            return a->group != b->group ? a->group < b->group : a->GetLabel().CompareNoCase(b->GetLabel()) < 0;
        });
        return rows;
    }();
    return order;
}

// The fallback also stands in for a value that is there but cannot be read as a number.
uint32_t GetNumber(const CLayerBitmap& picture, uint32_t code, uint32_t fallback) {
    CTagValue value;
    return picture.GetImageAttribute(code, value, TAGDATA_UINT) ? value.GetUInt() : fallback;
}

void SetNumber(CLayerBitmap& picture, uint32_t code, uint32_t number) {
    CTagValue value;
    value.SetUInt(number);
    picture.SetImageAttribute(code, value);
}

}

void CLayerBitmap::InitAttributeTable() { GetVisibleAttributesInOrder(); }

bool CLayerBitmap::GetImageAttribute(const CCustomData& record, uint32_t code, CTagValue& value, _TAGDATA_INFO wanted,
                                     const CString& parameters) {
    const _AttributeInfo* row = FindAttribute(code);
    // The value is fetched in the type of the row first; the wanted type matters only in the steps
    // after this.
    if (!row || !value.GetValueFromData(record, code, row->GetValueType())) return false;
    if (row->flags & ATTRIBUTE_IS_EXIF) FormatExifAttribute(record, code, value, wanted);
    return value.HandleParametersAndConvertToType(wanted, parameters);
}

bool CLayerBitmap::SetImageAttribute(CCustomData& record, uint32_t code, CTagValue value) {
    const _AttributeInfo* row = FindAttribute(code);
    // The order matters: an unknown code or a failed conversion ends the chain before
    // SetValueToData, which leaves the record untouched. The value comes by copy, so converting it
    // does not change the caller's.
    return row && value.HandleParametersAndConvertToType(row->GetValueType(), {}) && value.SetValueToData(record, code);
}

bool CLayerBitmap::GetImageDate(const CCustomData& record, CTime& date) {
    constexpr uint16_t kDateTimeOriginal = 0x9003, kDateTimeDigitized = 0x9004;
    CTagValue value;
    if (!GetImageAttribute(record, ExifAttribute(kDateTimeOriginal), value, TAGDATA_DATE) &&
        !GetImageAttribute(record, ExifAttribute(kDateTimeDigitized), value, TAGDATA_DATE))
        return false;
    date = value.GetDate();
    return true;
}

// The returned position is one past the row found, to be passed in for the next call. If only the
// third row has a value, position 0 returns 3, and position 3 then finds no more and returns -1
// with code 0 and empty strings.
int CLayerBitmap::GetNextImageAttribute(const CCustomData& record, int position, uint32_t& code, CString& label,
                                        CString& text) {
    const auto& rows = GetVisibleAttributesInOrder();
    for (size_t i = size_t(position); i < rows.size(); i++) {
        CTagValue value;
        // Rows that the record lacks, or that have no text form, are passed over, so positions may
        // jump.
        if (!GetImageAttribute(record, rows[i]->id, value, TAGDATA_TEXT)) continue;
        code = rows[i]->id;
        label = rows[i]->GetLabel();
        text = value.GetText();
        return int(i) + 1;
    }
    code = 0;
    label.Empty();
    text.Empty();
    return -1;
}

void CLayerBitmap::InitTags(CTags& tags) {
    for (const _AttributeInfo* row : GetVisibleAttributesInOrder()) {
        const CString name = L"<bmap" + FromUtf8(row->name) + L">";
        // A row with a label id registers that id; one without is registered under its plain name.
        if (row->labelId)
            tags.InsertTag(name, row->type, kImageTagClass, row->id, row->labelId, row->GetGroupNameId());
        else
            tags.InsertTag(name, row->type, kImageTagClass, row->id, row->name, row->GetGroupNameId());
    }
}

bool CLayerBitmap::GetDataFromTag(const CCustomData& record, const CTagInfo& tag, CTagValue& value,
                                  _TAGDATA_INFO wanted) {
    // The class is compared first, as the tag's id is an attribute code only within the image
    // class.
    return tag.GetTagClass() == kImageTagClass &&
           GetImageAttribute(record, tag.GetTagID(), value, wanted, tag.GetParameters());
}

void CLayerBitmap::RemoveProfilesData() {
    RemoveAttribute(ATTRIBUTE_PROFILE_NAME);
    RemoveAttribute(ATTRIBUTE_PROFILE_DATA);
}

void CLayerBitmap::SetFilename(const CFileNameSpec& file) {
    CTagValue path;
    path.SetFilename(file.GetFileName());
    SetImageAttribute(ATTRIBUTE_FILE_NAME, path);
    SetNumber(*this, ATTRIBUTE_FILE_CLASS, file.GetClass());
}

CFileNameSpec CLayerBitmap::GetFilename() const {
    CTagValue path;
    GetImageAttribute(ATTRIBUTE_FILE_NAME, path, TAGDATA_FILENAME);
    // Without a stored name or class this gives what an unset value holds as its file name, and
    // class 0.
    return {path.GetFilename(), GetNumber(*this, ATTRIBUTE_FILE_CLASS, 0)};
}

unsigned CLayerBitmap::GetFileKindOf() const { return fileGetKindOf(GetFilename().GetFileName()); }

void CLayerBitmap::SetFileFrameInfo(unsigned current, unsigned count) {
    SetNumber(*this, ATTRIBUTE_CURRENT_FRAME, current);
    // A count of 0 is stored as 1, so that a picture is at least the single frame of its file.
    SetNumber(*this, ATTRIBUTE_FRAME_NBR, std::max(count, 1u));
}

unsigned CLayerBitmap::GetFileCurrentFrame() const { return GetNumber(*this, ATTRIBUTE_CURRENT_FRAME, 0); }

unsigned CLayerBitmap::GetFileFrameNbr() const { return GetNumber(*this, ATTRIBUTE_FRAME_NBR, 1); }
