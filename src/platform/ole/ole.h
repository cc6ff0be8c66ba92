// Data that move between programs, and objects of other programs inside a document.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/metafile.h"
#include "platform/storage/storage.h"

namespace vr {

class CDC;
class CWnd;

using ClipFormat = uint16_t;
inline constexpr ClipFormat CF_TEXT = 1, CF_BITMAP = 2, CF_METAFILEPICT = 3, CF_DIB = 8, CF_UNICODETEXT = 13,
                            CF_ENHMETAFILE = 14;
ClipFormat RegisterClipboardFormat(std::string_view name);  // the same number for the same name, without case
std::string clipboardFormatName(ClipFormat);                // empty for those above and unknown ones

// Data in several formats; each is made when somebody asks. What the bytes are:
//
//   CF_UNICODETEXT     UTF-8, whatever the peers say; lines end with "\r\n", the text without a 0
//   CF_TEXT            the same in code page 1252
//   CF_DIB, CF_BITMAP  a device-independent bitmap
//   CF_METAFILEPICT    a placeable metafile
//   CF_ENHMETAFILE     an enhanced metafile
//   "HTML Format"      HTML in UTF-8, without the header that some systems put in front
//   "FileName"         an absolute path
//
// Data that have one of a pair of texts, bitmaps or metafiles answers for the other too.
class DataObject {
 public:
  virtual ~DataObject() = default;
  virtual std::vector<ClipFormat> formats() const = 0;  // as they were put there, the best first
  virtual std::optional<std::string> data(ClipFormat) const = 0;
  virtual ComPtr<IStorage> storage(ClipFormat) const { return {}; }  // formats that are storages
  bool has(ClipFormat) const;

 protected:
  std::optional<std::string> fromSibling(ClipFormat) const;  // made from the other of its pair
};
class COleDataSource : public DataObject {
 public:
  void CacheGlobalData(ClipFormat, std::string bytes);  // a format that is there already gets the new data
  void CacheStorage(ClipFormat, ComPtr<IStorage>);
  void SetClipboard(std::shared_ptr<COleDataSource> self);  // `self`: this object, which the clipboard keeps
  static void FlushClipboard();  // Turns storages into bytes: the clipboard needs nothing else of its source.
  std::vector<ClipFormat> formats() const override;
  std::optional<std::string> data(ClipFormat) const override;  // a storage: as a compound file
  ComPtr<IStorage> storage(ClipFormat) const override;

 private:
  struct Entry {
    ClipFormat format;
    mutable std::string bytes;
    mutable ComPtr<IStorage> storage;
  };
  Entry& entry(ClipFormat);
  const Entry* find(ClipFormat) const;
  void render() const;
  std::vector<Entry> entries_;
};
std::shared_ptr<DataObject> clipboard();  // what is there now; never null
void clearClipboard();

// Drag and drop. Keys are those of the mouse messages (MK_SHIFT, MK_CONTROL).
enum DropEffect : uint32_t { DropNone = 0, DropCopy = 1, DropMove = 2, DropLink = 4 };
struct DropTarget {  // a window registers one; points are in its client area
  virtual ~DropTarget() = default;
  virtual DropEffect OnDragEnter(const DataObject&, uint32_t keys, Point) = 0;
  virtual DropEffect OnDragOver(const DataObject& d, uint32_t keys, Point p) {
    return OnDragEnter(d, keys, p);
  }
  virtual void OnDragLeave() {}
  virtual bool OnDrop(const DataObject&, DropEffect, Point) = 0;
};
void registerDropTarget(CWnd&, DropTarget*);  // null ends it
// Returns when the person has let go.
DropEffect DoDragDrop(CWnd& from, std::shared_ptr<DataObject>, uint32_t allowed);
// What a person does who drags the data to that point and lets go. For tests, with or without a screen.
DropEffect dropOn(CWnd&, std::shared_ptr<DataObject>, uint32_t allowed, Point, uint32_t keys = 0);

}  // namespace vr
