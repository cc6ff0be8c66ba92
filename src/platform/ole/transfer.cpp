/*
 * Translates clipboard data between the formats of this process and MIME types, led by the table
 * kTransfers, whose rows join a format, a type and a conversion for each direction. On the way out
 * mimeTypes() tells what an object can be had as, and dataAs() fetches and converts it. On the way
 * in foreignData() wraps two callbacks in a DataObject that converts when asked. Formats with a
 * name also travel unconverted, under a type made from that name.
 */
#include "platform/ole/transfer.h"

#include "platform/base/percent.h"
#include "platform/base/text.h"
#include "platform/draw/bitmap.h"
#include "platform/ole/presentation.h"

namespace vr {
namespace {

constexpr std::string_view kOurs = "application/vnd.vr.";

// Goes on behind the text put in, so "\n" can become "\r\n" without the new "\n" being found
// again. `from` must not be empty.
std::string replaced(std::string text, std::string_view from, std::string_view to) {
  for (size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
    text.replace(at, from.size(), to);
  return text;
}
std::string systemLines(const std::string& text) {
  return replaced(text.substr(0, text.find('\0')), "\r\n", "\n");
}
// Turns "\r\n" into "\n" first; otherwise it would grow to "\r\r\n".
std::string ourLines(const std::string& text) {
  return replaced(systemLines(text), "\n", "\r\n");
}
std::string same(const std::string& bytes) {
  return bytes;
}
// Some systems begin HTML with lines that tell where it starts: "Version:0.9\r\nStartHTML:0000000105\r\n...".
std::string bareHtml(const std::string& html) {
  if (!html.starts_with("Version:")) return html;
  // The offsets in the header are not used: the HTML starts at the first "<", and without one the
  // answer is empty.
  size_t start = html.find('<');
  return start == std::string::npos ? std::string() : html.substr(start);
}
// Some programs give HTML as UTF-16, with a byte order mark.
std::string htmlText(const std::string& bytes) {
  if (!bytes.starts_with("\xFF\xFE")) return bytes;
  // Half the bytes, less one unit for the mark: 10 bytes give 4 units. An odd last byte is
  // dropped.
  std::u16string wide(bytes.size() / 2 - 1, 0);
  std::memcpy(wide.data(), bytes.data() + 2, wide.size() * 2);
  return fromUtf16(wide);
}
std::string pngOf(const std::string& dib) {
  auto bitmap = readDib(dib);
  return bitmap ? writePng(*bitmap) : std::string();
}
std::string drawnPng(const std::string& metafile) {
  auto picture = DecodedPresentation::of({CF_ENHMETAFILE, DVASPECT_CONTENT, {}, metafile});
  return picture ? writePng(picture->bitmap()) : std::string();
}
std::string dibOf(const std::string& file) {
  auto bitmap = readPictureOnWhite(file);
  return bitmap ? writeDib(*bitmap) : std::string();
}
std::string firstFile(const std::string& addresses) {
  for (std::string_view rest = addresses; !rest.empty();) {
    std::string_view line = rest.substr(0, rest.find_first_of("\r\n"));
    rest.remove_prefix(std::min(rest.size(), line.size() + 1));
    if (!dropBeginning(line, "file://")) continue;
    if (size_t path = line.find('/'); path != std::string_view::npos)
      return percentDecoded(line.substr(path));
  }
  return {};
}

using Convert = std::string (*)(const std::string&);
struct Transfer {
  ClipFormat format;  // 0: the one with the name
  std::string_view name;
  std::string_view mimeType;
  Convert give, take;  // null: not in this direction
};
// Order matters: dataAs() takes the first row of a type that has data. So a PNG comes from the
// bitmap, and is drawn from a metafile only if no bitmap can be had.
constexpr Transfer kTransfers[] = {
    {CF_UNICODETEXT, "", "text/plain", systemLines, ourLines},
    {0, "Rich Text Format", "text/rtf", same, same},
    {0, "Rich Text Format", "application/rtf", nullptr, same},
    {0, "HTML Format", "text/html", bareHtml, htmlText},
    {CF_ENHMETAFILE, "", "image/x-emf", same, same},
    {CF_ENHMETAFILE, "", "image/emf", nullptr, same},
    {CF_DIB, "", "image/png", pngOf, dibOf},
    {CF_ENHMETAFILE, "", "image/png", drawnPng, nullptr},
    {CF_DIB, "", "image/bmp", nullptr, dibOf},
    {CF_DIB, "", "image/jpeg", nullptr, dibOf},
    {CF_DIB, "", "image/tiff", nullptr, dibOf},
    {0, "FileName", "text/uri-list", nullptr, firstFile},
};
ClipFormat formatOf(const Transfer& t) {
  return t.format ? t.format : RegisterClipboardFormat(t.name);
}

// Answers 0 for a name that nobody in this process has registered. It needs no number, since nobody can ask
// for it either.
ClipFormat ourFormat(std::string_view mimeType) {
  return mimeType.starts_with(kOurs) ? knownClipboardFormat(percentDecoded(mimeType.substr(kOurs.size())))
                                     : ClipFormat(0);
}

struct ForeignData : DataObject {
  std::function<std::vector<std::string>()> types;
  std::function<std::string(const std::string&)> fetch;

  std::vector<ClipFormat> formats() const override {
    std::vector<ClipFormat> all;
    auto add = [&](ClipFormat f) {
      if (f && std::find(all.begin(), all.end(), f) == all.end()) all.push_back(f);
    };
    for (const std::string& type : types()) {
      add(ourFormat(type));
      for (const Transfer& t : kTransfers)
        if (t.take && t.mimeType == type) add(formatOf(t));
    }
    return all;
  }
  std::optional<std::string> data(ClipFormat format) const override {
    for (const std::string& type : types()) {
      // ourFormat() answers 0 for an unknown name, so a request for format 0 must not match here.
      // Data under our own name pass unconverted, even if empty.
      if (format && ourFormat(type) == format) return fetch(type);
      for (const Transfer& t : kTransfers)
        if (t.take && t.mimeType == type && formatOf(t) == format) {
          // An empty result counts as failure, and the search goes on: after a PNG that cannot be
          // read, a JPEG may still serve.
          std::string data = t.take(fetch(type));
          if (!data.empty()) return data;
        }
    }
    return fromSibling(format);
  }
  ComPtr<IStorage> storage(ClipFormat format) const override {
    auto bytes = data(format);
    ComPtr<IStorage> opened;
    return bytes && succeeded(StgOpenInMemory(std::move(*bytes), opened)) ? opened : nullptr;
  }
};

}  // namespace

std::vector<std::string> mimeTypes(const DataObject& object) {
  std::vector<std::string> all;
  auto add = [&](std::string type) {
    if (std::find(all.begin(), all.end(), type) == all.end()) all.push_back(std::move(type));
  };
  std::vector<ClipFormat> formats = object.formats();
  // These names come before the general types, and dataAs() hands out their data unconverted.
  for (ClipFormat f : formats)
    if (std::string name = clipboardFormatName(f); !name.empty())
      add(std::string(kOurs) + percentEncoded(name));
  for (const Transfer& t : kTransfers)
    if (t.give && object.has(formatOf(t))) add(std::string(t.mimeType));
  return all;
}

std::string dataAs(const DataObject& object, std::string_view mimeType) {
  if (ClipFormat format = ourFormat(mimeType)) return object.data(format).value_or("");
  for (const Transfer& t : kTransfers) {
    if (!t.give || t.mimeType != mimeType || !object.has(formatOf(t))) continue;
    if (auto data = object.data(formatOf(t))) return t.give(*data);
  }
  return {};
}

// Both functions are called later, whenever the object is asked, so whatever they refer to must
// live as long as the object does.
std::shared_ptr<DataObject> foreignData(std::function<std::vector<std::string>()> types,
                                        std::function<std::string(const std::string&)> fetch) {
  auto data = std::make_shared<ForeignData>();
  data->types = std::move(types);
  data->fetch = std::move(fetch);
  return data;
}

}  // namespace vr
