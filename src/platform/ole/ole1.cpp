// An OLE 1.0 object is one run of bytes. A text is a u32 size and bytes in code page 1252 with their final 0.
//
//   version u32, kind u32     1 linked, 2 embedded, 3 static, 5 picture, 0 nothing
//   linked     class, file, part of the file: texts; server and share: text, 0 u32, update u32; picture
//   embedded   class, 2 texts; data of its program: u32 size, bytes; picture
//   static     as a picture
//   picture    class: text
//              METAFILEPICT, BITMAP, DIB: width, height i32, hundredths of a millimetre; u32 size, bytes
//              others:                    clipboard format u32, for 0 its name as text; u32 size, bytes
//
// The bytes of a METAFILEPICT begin with 8 of no use here, those of a BITMAP with the header
//
//   0 u16, width, height, bytes in a row u16, planes, bits u8, 0 u32     rows follow, the top one first
#include "platform/ole/ole1.h"

#include "platform/base/text.h"
#include "platform/com/class_factory.h"
#include "platform/ole/byte_reader.h"
#include "platform/ole/stored_object.h"

namespace vr {
namespace {

enum : uint32_t { kNothing, kLinked, kEmbedded, kStatic, kPicture = 5 };
constexpr std::string_view kCompoundFile = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";

struct OldClass {
  std::string_view name;
  GUID clsid;
  std::string_view userType;
};
constexpr OldClass kOldClasses[] = {
    // the classes that had their numbers before there was a registry of them
    {"ExcelWorksheet", "00030000-0000-0000-C000-000000000046", "Worksheet"},
    {"ExcelChart", "00030001-0000-0000-C000-000000000046", "Chart"},
    {"ExcelMacrosheet", "00030002-0000-0000-C000-000000000046", "Macrosheet"},
    {"WordDocument", "00030003-0000-0000-C000-000000000046", "Document"},
    {"MSPowerPoint", "00030004-0000-0000-C000-000000000046", "Presentation"},
    {"MSPowerPointSho", "00030005-0000-0000-C000-000000000046", "Slide Show"},
    {"MSGraph", "00030006-0000-0000-C000-000000000046", "Graph"},
    {"MSDraw", "00030007-0000-0000-C000-000000000046", "Drawing"},
    {"Note-It", "00030008-0000-0000-C000-000000000046", "Note-It"},
    {"WordArt", "00030009-0000-0000-C000-000000000046", "WordArt"},
    {"PBrush", "0003000A-0000-0000-C000-000000000046", "Paintbrush Picture"},
    {"Equation", "0003000B-0000-0000-C000-000000000046", "Equation"},
    {"Package", "0003000C-0000-0000-C000-000000000046", "Package"},
    {"SoundRec", "0003000D-0000-0000-C000-000000000046", "Sound"},
    {"MPlayer", "0003000E-0000-0000-C000-000000000046", "Media Clip"},
};
ObjectClass classNamed(std::string_view name) {
  for (const OldClass& c : kOldClasses)
    if (c.name == name) return {c.clsid, std::string(c.userType), std::string(name)};
  GUID clsid;
  if (failed(CLSIDFromProgID(name, &clsid))) clsid = {};
  return {clsid, std::string(name), std::string(name)};
}

std::string text(ByteReader& in) {
  return fromCodePage(withoutEnd(in.counted()));
}

// Colours of a device's bitmap are known only where it has no palette.
std::optional<Presentation> deviceBitmap(std::string_view bytes, Size extent) {
  ByteReader in(bytes);
  in.take(2);
  uint16_t width = in.number<uint16_t>(), height = in.number<uint16_t>(), rowBytes = in.number<uint16_t>();
  uint8_t planes = in.number<uint8_t>(), bits = in.number<uint8_t>();
  in.take(4);
  bool readable =
      planes == 1 && (bits == 1 || bits == 24 || bits == 32) && (size_t(width) * bits + 7) / 8 <= rowBytes;
  std::string_view rows = in.take(size_t(rowBytes) * height);
  if (!in.ok() || !readable || !width || !height) return {};
  Bitmap bitmap(width, height);
  for (int y = 0; y < height; ++y) {
    auto* row = reinterpret_cast<const uint8_t*>(rows.data()) + size_t(rowBytes) * y;
    for (int x = 0; x < width; ++x) {
      const uint8_t* pixel = row + x * (bits / 8);
      uint32_t color = bits == 1 ? (row[x / 8] >> (7 - x % 8) & 1 ? 0xFFFFFF : 0)
                                 : uint32_t(pixel[0] | pixel[1] << 8 | pixel[2] << 16);
      bitmap.row(y)[x] = 0xFF000000 | color;
    }
  }
  Presentation p = presentationOf(bitmap);
  if (extent.cx && extent.cy) p.extent = extent;
  return p;
}

std::optional<Presentation> readPicture(ByteReader& in) {
  std::string name = text(in);
  if (name != "METAFILEPICT" && name != "BITMAP" && name != "DIB") {
    Presentation other;
    other.format = ClipFormat(in.number<uint32_t>());
    if (!other.format)
      if (std::string format = text(in); !format.empty()) other.format = RegisterClipboardFormat(format);
    other.data = in.counted();
    return in.ok() ? std::optional(other) : std::nullopt;
  }
  auto length = [&] {
    int64_t v = in.number<int32_t>();
    return int32_t(std::min<int64_t>(std::abs(v), INT32_MAX));
  };
  Size extent;
  extent.cx = length();
  extent.cy = length();
  std::string_view data = in.counted();
  if (!in.ok() || data.empty()) return {};
  if (name == "BITMAP") return deviceBitmap(data, extent);
  if (name == "DIB") return Presentation{CF_DIB, DVASPECT_CONTENT, extent, std::string(data)};
  constexpr size_t unused = 8;
  return Presentation{CF_METAFILEPICT, DVASPECT_CONTENT, extent,
                      placeable(data.substr(std::min(unused, data.size())), extent)};
}

std::optional<Presentation> pictureBehind(ByteReader& in) {
  in.take(4);
  return in.number<uint32_t>() == kPicture ? readPicture(in) : std::nullopt;
}

// A program of later days embedded itself as a whole storage.
HRESULT embedStorage(std::string_view file, const std::optional<Presentation>& picture, IStorage& to) {
  ComPtr<IStorage> from;
  HRESULT status = StgOpenInMemory(std::string(file), from);
  if (succeeded(status)) status = from->CopyTo(to);
  StorageStat stat;
  if (succeeded(status)) status = from->Stat(stat);
  if (succeeded(status)) status = to.SetClass(stat.clsid);
  if (failed(status) || !picture) return status;
  std::unique_ptr<StoredObject> object;
  status = StoredObject::load(ComPtr<IStorage>(&to), object);
  return succeeded(status) && !object->presentation() ? object->setPresentation(*picture) : status;
}

}  // namespace

HRESULT OleConvertOLESTREAMToIStorage(std::string_view stream, IStorage& to) {
  ByteReader in(stream);
  in.take(4);
  uint32_t kind = in.number<uint32_t>();
  if (!in.ok()) return CONVERT10_E_OLESTREAM_GET;
  if (kind == kStatic || kind == kPicture) {
    auto picture = readPicture(in);
    return picture ? storeStatic(to, *picture) : CONVERT10_E_OLESTREAM_FMT;
  }
  if (kind != kLinked && kind != kEmbedded) return CONVERT10_E_OLESTREAM_FMT;

  ObjectClass c = classNamed(text(in));
  std::string file = text(in), item = text(in);
  if (kind == kLinked) {
    LinkSource link;
    link.path = file;
    link.item = item;
    link.clsid = c.clsid;
    in.counted();
    in.take(4);
    link.update = in.number<uint32_t>() ? OLEUPDATE_ONCALL : OLEUPDATE_ALWAYS;  // 0: always
    if (!in.ok()) return CONVERT10_E_OLESTREAM_GET;
    auto picture = pictureBehind(in);
    return storeObject(to, c, picture ? &*picture : nullptr, &link);
  }
  std::string_view data = in.counted();
  if (!in.ok()) return CONVERT10_E_OLESTREAM_GET;
  auto picture = pictureBehind(in);
  if (data.starts_with(kCompoundFile)) return embedStorage(data, picture, to);
  if (!picture && data.starts_with("BM")) picture = readPictureFile(data);  // a painting is its own picture
  HRESULT status = storeObject(to, c, picture ? &*picture : nullptr);
  std::string native;
  appendCounted(native, data);
  return succeeded(status) ? writeStream(to, "\1Ole10Native", native) : status;
}

}  // namespace vr
