// The stream "\1Ole", numbers little-endian:
//
//   version u32, flags u32 (1: linked), update u32, 0 u32
//   place of the object itself       sized moniker
//   and for links
//   source from the document         sized moniker
//   source                           sized moniker
//   -1 u32, class of the source 16 bytes, display name (count u32, UTF-16 with its final 0), 0 u32
//   times of the source, of the last check, of the last update: u64 each
//
// A sized moniker is a u32 size, a class and that class's data. Some writers count the size's own 4 bytes,
// others do not: what follows all monikers is the -1, which tells which way is right.
//
//   file        steps up u16, path u32 + bytes, -1 or length of server and share u16, 0xDEAD u16, 20 bytes 0,
//               u32 size of the rest: u32 size of the UTF-16 path, 3 u16, path
//   item        delimiter, name: u32 + bytes, 0 and perhaps the same in UTF-16
//   composite   u32 count, monikers
//   address     u32 size, UTF-16
#include "platform/ole/link_source.h"

#include <filesystem>

#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"

namespace vr {
namespace {

constexpr GUID kFileMoniker{"00000303-0000-0000-C000-000000000046"},
    kItemMoniker{"00000304-0000-0000-C000-000000000046"},
    kCompositeMoniker{"00000309-0000-0000-C000-000000000046"},
    kUrlMoniker{"79EAC9E0-BAF9-11CE-8C82-00AA004BA90B"};
constexpr uint32_t kVersion = 0x02000001, kLinked = 1, kEnd = 0xFFFFFFFF;
constexpr int kDeepest = 4;  // composites within composites

std::string utf16(std::string_view bytes) {
  std::u16string text(bytes.size() / 2, 0);
  if (!text.empty()) std::memcpy(text.data(), bytes.data(), text.size() * 2);
  return fromUtf16(text.substr(0, text.find(u'\0')));
}
std::string utf16Bytes(std::string_view text) {
  std::u16string wide = toUtf16(text);
  return {reinterpret_cast<const char*>(wide.data()), wide.size() * 2};
}

struct Source {
  std::string path, item;
};
bool readMoniker(ByteReader& in, Source& to, int depth = 0) {
  GUID kind = in.number<GUID>();
  if (kind == kFileMoniker) {
    uint16_t up = in.number<uint16_t>();
    std::string path = fromCodePage(withoutEnd(in.counted()));
    in.take(24);
    ByteReader wide(in.counted());
    if (uint32_t size = wide.number<uint32_t>()) {
      wide.take(2);
      if (std::string_view text = wide.take(size); wide.ok()) path = utf16(text);
    }
    to.path.clear();
    for (int i = 0; i < up && i < 255; ++i) to.path += "../";
    to.path += path;
  } else if (kind == kItemMoniker) {
    in.counted();
    std::string_view name = in.counted();
    std::string_view narrow = withoutEnd(name);
    std::string_view wide = name.substr(std::min(name.size(), narrow.size() + 1));
    to.item += wide.size() >= 2 ? utf16(wide) : fromCodePage(narrow);
  } else if (kind == kUrlMoniker) {
    to.path = utf16(in.counted());
  } else if (kind == kCompositeMoniker && depth < kDeepest) {
    uint32_t count = in.number<uint32_t>();
    for (uint32_t i = 0; i < count; ++i)
      if (!in.ok() || !readMoniker(in, to, depth + 1)) return false;
  } else {
    return false;
  }
  return in.ok();
}

// What follows the first four numbers; none when the monikers' sizes are counted the other way.
std::optional<LinkSource> readSource(ByteReader in, uint32_t countedSize) {
  auto moniker = [&] {
    Source source;
    uint32_t size = in.number<uint32_t>();
    if (!size) return source;
    ByteReader data(in.take(size < countedSize ? SIZE_MAX : size - countedSize));
    if (Source read; readMoniker(data, read)) source = read;
    return source;
  };
  moniker();  // The object's own place is not used.
  Source relative = moniker(), absolute = moniker();
  if (in.number<uint32_t>() != kEnd || !in.ok()) return {};
  LinkSource link;
  link.path = absolute.path;
  link.relative = relative.path;
  link.item = absolute.item.empty() ? relative.item : absolute.item;
  link.clsid = in.number<GUID>();
  in.take(size_t(in.number<uint32_t>()) * 2 + 4);
  link.modified = in.number<FILETIME>();
  return link;
}

std::string fileMoniker(const std::string& path) {
  std::string_view rest = path;
  uint16_t up = 0;
  for (; rest.starts_with("../"); ++up) rest.remove_prefix(3);
  std::string out;
  appendNumber(out, kFileMoniker);
  appendNumber(out, up);
  appendCounted(out, toCodePage(rest) + '\0');
  constexpr uint16_t noServer = 0xFFFF, mark = 0xDEAD;
  appendNumber(out, noServer);
  appendNumber(out, mark);
  out.append(20, '\0');
  std::string wide = utf16Bytes(rest), path16;
  constexpr uint16_t textKey = 3;
  appendNumber(path16, uint32_t(wide.size()));
  appendNumber(path16, textKey);
  appendCounted(out, path16 + wide);
  return out;
}
std::string sizedMoniker(const std::string& path, const std::string& item) {
  std::string out;
  if (path.empty()) {
    appendNumber(out, uint32_t(0));
    return out;
  }
  std::string moniker = fileMoniker(path);
  if (!item.empty()) {
    std::string whole;
    appendNumber(whole, kCompositeMoniker);
    appendNumber(whole, uint32_t(2));
    whole += moniker;
    appendNumber(whole, kItemMoniker);
    appendCounted(whole, std::string_view("!\0", 2));
    appendCounted(whole, toCodePage(item) + '\0' + utf16Bytes(item));
    moniker = whole;
  }
  appendNumber(out, uint32_t(moniker.size() + 4));
  return out += moniker;
}

}  // namespace

std::optional<LinkSource> readOleStream(std::string_view stream) {
  ByteReader in(stream);
  in.take(4);
  uint32_t flags = in.number<uint32_t>(), update = in.number<uint32_t>();
  in.take(4);
  if (!in.ok() || !(flags & kLinked)) return {};
  auto link = readSource(in, 4);        // Sizes count their own 4 bytes,
  if (!link) link = readSource(in, 0);  // or they do not.
  if (!link) link = LinkSource{};       // still a link, though nobody can tell to what
  link->update = update;
  return link;
}

std::string writeOleStream(const LinkSource* link) {
  std::string out;
  for (uint32_t v : {kVersion, link ? kLinked : 0, link ? link->update : 0, 0u, 0u}) appendNumber(out, v);
  if (!link) return out;
  out += sizedMoniker(link->relative, link->item);
  out += sizedMoniker(link->path, link->item);
  appendNumber(out, kEnd);
  appendNumber(out, link->clsid);
  std::string name = utf16Bytes(link->displayName() + '\0');
  appendNumber(out, uint32_t(name.size() / 2));
  out += name;
  appendNumber(out, uint32_t(0));
  for (FILETIME time : {link->modified, link->modified, link->modified}) appendNumber(out, time);
  return out;
}

std::string LinkSource::find(const std::string& documentFolder) const {
  auto isFile = [](const std::string& p) {
    std::error_code ignored;
    return !p.empty() && std::filesystem::is_regular_file(p, ignored);
  };
  if (isFile(path)) return path;
  if (relative.empty() || documentFolder.empty()) return {};
  std::string near = relative;
  std::replace(near.begin(), near.end(), '\\', '/');
  near = (std::filesystem::path(documentFolder) / near).lexically_normal();
  return isFile(near) ? near : std::string();
}

std::string relativePath(const std::string& folder, const std::string& file) {
  if (folder.empty()) return {};
  return std::filesystem::path(file).lexically_relative(folder);
}

}  // namespace vr
