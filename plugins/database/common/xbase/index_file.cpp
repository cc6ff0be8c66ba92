/*
 * Reads the expressions, tags and directions of keys from the headers of index files, and writes
 * an .mdx that has no keys yet. readIndexKeys chooses the reader by the extension of the file.
 * Each reader fetches the header, checks its size and some of its numbers, and answers nothing if
 * they do not fit. Only the .mdx reader then goes on to further places in the file, one for each
 * tag.
 */
#include "plugins/database/common/xbase/index_file.h"

#include "framework/base/path.h"
#include "platform/system/names.h"

namespace vr::xbase {
namespace {

using IndexKeys = std::optional<std::vector<IndexKey>>;

constexpr size_t kIndexPageSize = 512;
constexpr size_t kMdxTagSizeAt = 26, kMdxTagSize = 32;
constexpr char kMdxVersion = 2;

IndexKeys readNdxKeys(SourceFile& file) {
  constexpr size_t kKeyLengthAt = 12, kKeyKindAt = 16, kExpressionAt = 24, kLongestKey = 100;
  const std::string header = file.readUpTo(0, kIndexPageSize);
  if (header.size() < kIndexPageSize) return {};
  const auto keyLength = littleEndianAt<uint16_t>(header, kKeyLengthAt);
  // The format is recognized by plausible numbers alone: a key of 1 to 100 bytes and a kind of 0
  // or 1.
  if (keyLength == 0 || keyLength > kLongestKey || littleEndianAt<uint16_t>(header, kKeyKindAt) > 1)
    return {};
  return std::vector{IndexKey{.expression = std::string(textAt(header, kExpressionAt, header.npos))}};
}

IndexKeys readNtxKeys(SourceFile& file) {
  constexpr size_t kHeaderSize = 1024, kItemLengthAt = 12, kKeyLengthAt = 14, kItemExtra = 8;
  constexpr size_t kExpressionAt = 22, kExpressionSize = 256, kDescendsAt = 280;
  const std::string header = file.readUpTo(0, kHeaderSize);
  if (header.size() < kHeaderSize) return {};
  // A key of 10 bytes must come with items of 18.
  if (littleEndianAt<uint16_t>(header, kItemLengthAt) !=
      littleEndianAt<uint16_t>(header, kKeyLengthAt) + kItemExtra)
    return {};
  return std::vector{IndexKey{.expression = std::string(textAt(header, kExpressionAt, kExpressionSize)),
                              .descending = header[kDescendsAt] != 0}};
}

IndexKeys readMdxKeys(SourceFile& file) {
  constexpr size_t kTagCountAt = 28, kTagsAt = 544, kMostTags = 48;
  constexpr size_t kNameAt = 4, kNameSize = 11, kFlagsAt = 8, kExpressionAt = 24, kExpressionSize = 220;
  constexpr char kDescends = 8;
  const std::string header = file.readUpTo(0, kTagsAt + kMostTags * kMdxTagSize);
  if (header.size() < kTagsAt || header[0] != kMdxVersion || header[kMdxTagSizeAt] != kMdxTagSize) return {};
  const size_t count = littleEndianAt<uint16_t>(header, kTagCountAt);
  // A file may end before the room for all 48 tags. With 2048 bytes there is room for (2048 - 544)
  // / 32 = 47, and a higher count is refused, so that the loop stays within the header.
  if (kTagsAt + count * kMdxTagSize > header.size()) return {};

  std::vector<IndexKey> keys;
  for (size_t tag = kTagsAt; keys.size() < count; tag += kMdxTagSize) {
    // The number is widened to 64 bits, as a page times 512 may not fit 32. Page 4 starts at byte
    // 2048.
    const uint64_t page = littleEndianAt<uint32_t>(header, tag);
    const std::string tagHeader = file.readUpTo(page * kIndexPageSize, kExpressionAt + kExpressionSize);
    // One tag without a header refuses the whole file. The expression may be cut short by the end
    // of the file, but the flags before it are certain to be there.
    if (tagHeader.size() <= kExpressionAt) return {};
    keys.push_back({.tag = std::string(textAt(header, tag + kNameAt, kNameSize)),
                    .expression = std::string(textAt(tagHeader, kExpressionAt, kExpressionSize)),
                    .descending = (tagHeader[kFlagsAt] & kDescends) != 0});
  }
  return keys;
}

}  // namespace

std::optional<std::vector<IndexKey>> readIndexKeys(SourceFile& file) {
  constexpr std::pair<std::string_view, IndexKeys (*)(SourceFile&)> kFormats[] = {
      {".ndx", readNdxKeys}, {".ntx", readNtxKeys}, {".mdx", readMdxKeys}};
  for (const auto& [extension, read] : kFormats)
    if (equalNames(QMSplitPath(file.path()).extension, extension)) return read(file);
  return {};
}

void createIndexFile(const std::string& path) {
  // The header has room for 47 tags, which end with the fourth page.
  std::string header(4 * kIndexPageSize, '\0');
  // The version and the size of a tag are all that readMdxKeys needs to accept the file. The count
  // of tags stays 0, so it answers with an empty list and not with nothing.
  header[0] = kMdxVersion;
  header[kMdxTagSizeAt] = kMdxTagSize;
  CFile(path, CFile::modeCreate | CFile::modeWrite | CFile::shareDenyNone)
      .Write(header.data(), header.size());
}

}  // namespace vr::xbase
