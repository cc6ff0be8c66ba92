/*
 * Holds numbers by 16-bit keys in buckets and archives them as a count followed by pairs of key
 * and value. Set is the one way in, for Add and for loading too, so a key occurs once. Two helpers
 * archive plain arrays.
 */
#include "output/content/option_table.h"

#include <algorithm>

namespace vr {
namespace {

// Writes the bytes as they lie in memory and no count, so the reader must already know how many
// there are.
template <class T>
void archiveNumbers(CArchive& archive, T* numbers, size_t count) {
  if (archive.IsStoring())
    archive.WriteBytes(numbers, count * sizeof(T));
  else
    archive.ReadBytes(numbers, count * sizeof(T));
}

}  // namespace

void PFOptionTable::Set(uint16_t key, uint32_t value) {
  // Sixteen neighbouring keys share a bucket: 0x120 to 0x12F all give 0x12 before the remainder.
  // Get must compute the same.
  std::vector<Option>& bucket = buckets_[(key >> 4) % buckets_.size()];
  const auto found = std::ranges::find(bucket, key, &Option::key);
  if (found == bucket.end())
    bucket.push_back({key, value});
  else
    found->value = value;
}

uint32_t PFOptionTable::Get(PageOption key) const {
  for (const Option& option : buckets_[(uint16_t(key) >> 4) % buckets_.size()])
    if (option.key == uint16_t(key)) return option.value;
  // A key that is missing looks like one set to 0.
  return 0;
}

void PFOptionTable::Add(const PFOptionTable& from) {
  for (auto& bucket : from.buckets_)
    for (const Option& option : bucket) Set(option.key, option.value);
}

void PFOptionTable::Serialize(CArchive& archive) {
  if (archive.IsStoring()) {
    size_t count = 0;
    for (auto& bucket : buckets_) count += bucket.size();
    archive.WriteCount(uint32_t(count));
    for (auto& bucket : buckets_)
      for (const Option& option : bucket) {
        archive.Write(option.key);
        archive.Write(option.value);
      }
    return;
  }
  // Loading does not empty the table first: keys that the archive lacks keep their values.
  for (uint32_t count = archive.ReadCount(); count; --count) {
    // Read in a statement of its own, because the order in which arguments are evaluated is not
    // fixed.
    const auto key = archive.Read<uint16_t>();
    Set(key, archive.Read<uint32_t>());
  }
}

void ArchiveWords(CArchive& archive, uint16_t* words, size_t count) {
  archiveNumbers(archive, words, count);
}

void ArchiveDWords(CArchive& archive, uint32_t* words, size_t count) {
  archiveNumbers(archive, words, count);
}

}  // namespace vr
