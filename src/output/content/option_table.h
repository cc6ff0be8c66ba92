// The options that a caller hands to a page's stream. In an archive: their count, then a key of 2 and a value
// of 4 bytes for each.
#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "platform/object/archive.h"

namespace vr {

enum class PageOption : uint16_t {
  Images = 1,        // a VRImageType, for the caller only: pictures are always written as bitmaps
  ValueFormats = 2,  // bits of VRValueFormatType
  PlaceHolders = 3,  // bits of VRPlaceHolderType
  WholeFormats = 4,  // 1: all parts of field formats are written
};

class PFOptionTable : public CObject {
 public:
  void Set(uint16_t key, uint32_t value);
  void Set(PageOption key, uint32_t value) { Set(uint16_t(key), value); }
  uint32_t Get(PageOption) const;       // Answers 0 if it is not set.
  void Add(const PFOptionTable& from);  // Takes all that the other has set.
  void Serialize(CArchive&) override;   // Loading adds to what is there.

 private:
  struct Option {
    uint16_t key;
    uint32_t value;
  };
  // Archives list the options bucket by bucket. So this count, and the rule that the key without its last 4
  // bits chooses the bucket, decide their order.
  std::array<std::vector<Option>, 17> buckets_;
};

// Write or read an array, as the archive's direction says.
void ArchiveWords(CArchive&, uint16_t* words, size_t count);
void ArchiveDWords(CArchive&, uint32_t* words, size_t count);

}  // namespace vr
