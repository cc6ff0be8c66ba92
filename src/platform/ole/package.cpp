// A package is the stream "\1Ole10Native":
//
//   size of the rest   u32
//   the number 2       u16
//   label, path        texts with their final 0
//   the numbers 0, 3   u16 each
//   path where it was unpacked: u32 size, text with its final 0; file: u32 size, bytes
//   path, label and path again: u32 characters, UTF-16
#include "platform/ole/package.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/ole/byte_reader.h"
#include "platform/ole/status.h"
#include "platform/system/share_lock.h"

namespace vr {
namespace {

constexpr size_t kLargestPicture = size_t(256) << 20;  // files beyond are never pictures of a report

std::string nameOf(const std::string& path) {
  return path.substr(path.rfind('/') + 1);
}

// Opens nothing but files. Without O_NONBLOCK, opening a pipe would wait for somebody who writes into it.
struct File {
  explicit File(const std::string& path) : descriptor(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {
    if (descriptor >= 0 && (fstat(descriptor, &status) || !S_ISREG(status.st_mode))) {
      close(descriptor);
      descriptor = -1;
    }
  }
  ~File() {
    if (descriptor >= 0) closeShared(descriptor);
  }
  File(const File&) = delete;
  explicit operator bool() const { return descriptor >= 0; }
  size_t size() const { return size_t(status.st_size); }
  int descriptor;
  struct stat status {};
};

std::string contentOf(const std::string& path) {
  File file(path);
  if (!file || file.size() > kLargestPicture) return {};
  std::string bytes(file.size(), '\0');
  size_t got = 0;
  for (ssize_t n; got < bytes.size() && (n = read(file.descriptor, &bytes[got], bytes.size() - got)) > 0;)
    got += size_t(n);
  bytes.resize(got);
  return bytes;
}

// A sheet of paper with its corner turned down, and the name below it. Lengths are hundredths of a
// millimetre.
Presentation sheetWithName(const std::string& name) {
  constexpr Size extent{2540, 1693};
  MetafileRecorder recorder(extent, name);
  CDC& dc = recorder.dc();
  auto x = [&](int32_t hundredths) {
    return MulDiv(hundredths, dc.GetDeviceCaps(LOGPIXELSX), kHundredthsPerInch);
  };
  auto y = [&](int32_t hundredths) {
    return MulDiv(hundredths, dc.GetDeviceCaps(LOGPIXELSY), kHundredthsPerInch);
  };
  dc.SelectPen({PenStyle::Solid, 1, rgb(96, 96, 96)});
  dc.SelectBrush({BrushStyle::Solid, rgb(255, 255, 255)});
  dc.Polygon({{x(970), y(100)}, {x(1370), y(100)}, {x(1570), y(300)}, {x(1570), y(1000)}, {x(970), y(1000)}});
  dc.Polyline({{x(1370), y(100)}, {x(1370), y(300)}, {x(1570), y(300)}});
  LOGFONT font;
  font.height = -y(282);  // 8 points
  font.faceName = "Arial";
  dc.SelectFont(font);
  dc.SetBkOpaque(false);
  Rect box{x(0), y(1100), x(extent.cx), y(extent.cy)};
  dc.DrawText(name, box, DT_CENTER | DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS);
  return {CF_ENHMETAFILE, DVASPECT_CONTENT, extent, recorder.finish().bytes()};
}

// What stands before the file's bytes. `behind` is the size of what follows them.
std::string packageHead(const std::string& path, size_t fileSize, size_t behind) {
  std::string rest, narrow = toCodePage(path) + '\0';
  appendNumber(rest, uint16_t(2));
  rest += toCodePage(nameOf(path)) + '\0';
  rest += narrow;
  for (uint16_t v : {uint16_t(0), uint16_t(3)}) appendNumber(rest, v);
  appendCounted(rest, narrow);
  appendNumber(rest, uint32_t(fileSize));
  std::string head;
  appendNumber(head, uint32_t(rest.size() + fileSize + behind));
  return head + rest;
}
std::string packageEnd(const std::string& path) {
  std::string end;
  for (const std::string& text : {path, nameOf(path), path}) {
    std::u16string wide = toUtf16(text);
    appendNumber(end, uint32_t(wide.size()));
    end.append(reinterpret_cast<const char*>(wide.data()), wide.size() * 2);
  }
  return end;
}

HRESULT writePackage(IStorage& to, const File& file, const std::string& path) {
  std::string end = packageEnd(path);
  ComPtr<IStream> stream;
  HRESULT status =
      to.CreateStream("\1Ole10Native", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream);
  auto write = [&](std::string_view bytes) {
    if (succeeded(status)) status = stream->Write(bytes.data(), uint32_t(bytes.size()));
  };
  write(packageHead(path, file.size(), end.size()));
  std::vector<char> block(1 << 16);
  for (size_t left = file.size(); left && succeeded(status);) {
    ssize_t got = read(file.descriptor, block.data(), std::min(left, block.size()));
    if (got <= 0) return STG_E_READFAULT;  // or the file has become shorter meanwhile
    write({block.data(), size_t(got)});
    left -= size_t(got);
  }
  write(end);
  return status;
}

}  // namespace

Presentation pictureOfFile(const std::string& path) {
  std::string bytes = contentOf(path);
  if (auto picture = readPictureFile(bytes)) return *picture;
  if (auto bitmap = readPictureOnWhite(bytes)) return presentationOf(*bitmap);
  return sheetWithName(nameOf(path));
}

GUID classOfFile(const std::string& path) {
  ComPtr<IStorage> storage;
  StorageStat stat;
  if (StgIsStorageFile(path) != S_OK) return {};
  if (failed(StgOpenStorage(path, STGM_READ | STGM_TRANSACTED | STGM_SHARE_DENY_NONE, storage))) return {};
  return succeeded(storage->Stat(stat)) ? stat.clsid : GUID{};
}

FILETIME timeOfFile(const std::string& path) {
  struct stat status;
  return path.empty() || stat(path.c_str(), &status) ? 0 : fileTime(status.st_mtim);
}

HRESULT storePackage(IStorage& to, const std::string& path) {
  File file(path);
  if (!file) return STG_E_FILENOTFOUND;
  if (file.size() > UINT32_MAX - (1 << 20)) return STG_E_MEDIUMFULL;  // sizes in a package have 32 bits
  Presentation picture = pictureOfFile(path);
  HRESULT status = storeObject(to, {CLSID_Package, "Package", "Package"}, &picture);
  return succeeded(status) ? writePackage(to, file, path) : status;
}

HRESULT storeLink(IStorage& to, const std::string& path, const std::string& documentFolder) {
  if (!File(path)) return MK_E_CANTOPENFILE;
  LinkSource link;
  link.path = path;
  link.relative = relativePath(documentFolder, path);
  link.clsid = classOfFile(path);
  link.modified = timeOfFile(path);
  Presentation picture = pictureOfFile(path);
  return storeObject(to, {link.clsid, "Linked File", {}}, &picture, &link);
}

}  // namespace vr
