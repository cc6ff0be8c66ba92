// Clipboard formats and their names, and data that are offered in several formats.
#include <mutex>

#include "platform/base/text.h"
#include "platform/ole/presentation.h"
#include "platform/ole/transfer.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// Registered formats are numbered from here in the order in which their names came: the first is
// 0xC000, the third 0xC002, and the last possible one 0xFFFF.
constexpr ClipFormat kFirstRegistered = 0xC000;

std::mutex namesLock;
// Hold namesLock for every use. Names are only appended, since a format's number is its index
// here: removing or moving one would change the meaning of numbers already given out.
std::vector<std::string>& names() {
  static auto* all = new std::vector<std::string>;  // lives as long as any thread may ask
  return *all;
}
// The caller holds namesLock. Names are compared by equalNames, so two spellings that it takes for
// equal share one number.
size_t indexOf(std::string_view name) {  // the number of names when it is none of them
  auto known =
      std::find_if(names().begin(), names().end(), [&](const std::string& n) { return equalNames(n, name); });
  return size_t(known - names().begin());
}

std::string bytesOf(const std::string& unicodeText) {
  return toCodePage(unicodeText);
}
// Text in bytes ends at its first zero, and what follows is dropped: "ab\0cd" becomes "ab".
// Without a zero, find() answers npos and substr() takes everything.
std::string textOf(const std::string& bytes) {
  return fromCodePage(std::string_view(bytes).substr(0, bytes.find('\0')));
}
std::string same(const std::string& bytes) {
  return bytes;
}
std::string enhancedMetafile(const std::string& bytes) {
  auto metafile = Metafile::read(bytes);
  return metafile ? metafile->bytes() : std::string();
}
std::string oldMetafile(const std::string& bytes) {
  auto metafile = Metafile::read(bytes);
  return metafile ? placeable(metafile->oldFormat(), metafile->size()) : std::string();
}
// Pairs of formats of which each can be made from the other.
struct Sibling {
  ClipFormat wanted, there;
  // Takes the bytes of `there` and returns those of `wanted`. The metafile converters answer an
  // empty string for bytes that cannot be read, which fromSibling() passes on as data that are
  // empty, not as none.
  std::string (*convert)(const std::string&);
};
constexpr Sibling kSiblings[] = {
    {CF_TEXT, CF_UNICODETEXT, bytesOf},
    {CF_UNICODETEXT, CF_TEXT, textOf},
    {CF_BITMAP, CF_DIB, same},
    {CF_DIB, CF_BITMAP, same},
    {CF_METAFILEPICT, CF_ENHMETAFILE, oldMetafile},
    {CF_ENHMETAFILE, CF_METAFILEPICT, enhancedMetafile},
};
const Sibling* siblingOf(ClipFormat wanted) {
  auto row = std::find_if(std::begin(kSiblings), std::end(kSiblings),
                          [&](const Sibling& s) { return s.wanted == wanted; });
  return row == std::end(kSiblings) ? nullptr : row;
}

}  // namespace

ClipFormat RegisterClipboardFormat(std::string_view name) {
  std::lock_guard lock(namesLock);
  size_t index = indexOf(name);
  // There is room for 0x10000 - 0xC000 = 0x4000 names. When all are taken, a new name has index
  // 0x4000 and gets 0, while a known one still gets its number.
  if (name.empty() || index >= 0x10000u - kFirstRegistered) return 0;
  if (index == names().size()) names().emplace_back(name);
  return ClipFormat(kFirstRegistered + index);
}
ClipFormat knownClipboardFormat(std::string_view name) {
  std::lock_guard lock(namesLock);
  size_t index = indexOf(name);
  return index < names().size() ? ClipFormat(kFirstRegistered + index) : ClipFormat(0);
}

std::string clipboardFormatName(ClipFormat format) {
  std::lock_guard lock(namesLock);
  // For a format below 0xC000 this wraps round to a huge index, so the next line also compares the
  // format itself. Such formats have no name here.
  size_t index = size_t(format) - kFirstRegistered;
  return format >= kFirstRegistered && index < names().size() ? names()[index] : std::string();
}

bool DataObject::has(ClipFormat format) const {
  std::vector<ClipFormat> all = formats();
  auto there = [&](ClipFormat f) {
    return std::find(all.begin(), all.end(), f) != all.end();
  };
  const Sibling* sibling = siblingOf(format);
  return there(format) || (sibling && there(sibling->there));
}

// The sibling must be among formats() before data() is asked for it. Otherwise, with neither
// CF_TEXT nor CF_UNICODETEXT there, data() of the one would come back here for the other without
// end.
std::optional<std::string> DataObject::fromSibling(ClipFormat format) const {
  const Sibling* sibling = siblingOf(format);
  std::vector<ClipFormat> all = formats();
  if (!sibling || std::find(all.begin(), all.end(), sibling->there) == all.end()) return {};
  auto bytes = data(sibling->there);
  if (bytes) *bytes = sibling->convert(*bytes);
  return bytes;
}

// Keeps one entry for each format. Caching a format again empties its entry but leaves it in its
// place in the order, so that old bytes never stay beside a new storage, or the reverse.
COleDataSource::Entry& COleDataSource::entry(ClipFormat format) {
  for (Entry& e : entries_)
    if (e.format == format) return e = Entry{format, {}, {}};
  return entries_.emplace_back(Entry{format, {}, {}});
}
const COleDataSource::Entry* COleDataSource::find(ClipFormat format) const {
  for (const Entry& e : entries_)
    if (e.format == format) return &e;
  return nullptr;
}

void COleDataSource::CacheGlobalData(ClipFormat format, std::string bytes) {
  entry(format).bytes = std::move(bytes);
}
void COleDataSource::CacheStorage(ClipFormat format, ComPtr<IStorage> storage) {
  entry(format).storage = std::move(storage);
}

std::vector<ClipFormat> COleDataSource::formats() const {
  std::vector<ClipFormat> all;
  for (const Entry& e : entries_) all.push_back(e.format);
  return all;
}

// A storage is turned into bytes anew at each call, so changes made to it since it was cached are
// included. Formats without an entry are tried through their sibling.
std::optional<std::string> COleDataSource::data(ClipFormat format) const {
  const Entry* e = find(format);
  if (!e) return fromSibling(format);
  if (!e->storage) return e->bytes;
  std::string bytes;
  if (failed(StgBytes(*e->storage, bytes))) return {};
  return bytes;
}

// A cached storage is handed out itself, so its users share it. Bytes are opened as a new storage
// in memory each time, and what is written there does not reach the entry. Siblings are not tried.
ComPtr<IStorage> COleDataSource::storage(ClipFormat format) const {
  const Entry* e = find(format);
  if (!e || e->storage) return e ? e->storage : nullptr;
  auto bytes = data(format);
  ComPtr<IStorage> opened;
  return bytes && succeeded(StgOpenInMemory(std::move(*bytes), opened)) ? opened : nullptr;
}

// Replaces storages by their bytes, after which data() needs no storage any more. As a format has
// one entry, data(e.format) reads this very entry.
void COleDataSource::render() const {
  for (const Entry& e : entries_) {
    if (auto bytes = data(e.format)) e.bytes = std::move(*bytes);
    e.storage = nullptr;
  }
}

}  // namespace vr
