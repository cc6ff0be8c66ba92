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
enum : ClipFormat { CF_TEXT = 1, CF_BITMAP = 2, CF_METAFILEPICT = 3, CF_DIB = 8, CF_UNICODETEXT = 13, CF_ENHMETAFILE = 14 };
ClipFormat RegisterClipboardFormat(std::string_view name);  // the same number for the same name, without case
std::string clipboardFormatName(ClipFormat);

// Data in several formats; each is made when somebody asks. Texts are UTF-8 in CF_UNICODETEXT, whatever the peers say.
class DataObject {
 public:
  virtual ~DataObject() = default;
  virtual std::vector<ClipFormat> formats() const = 0;
  virtual std::optional<std::string> data(ClipFormat) const = 0;
  virtual ComPtr<IStorage> storage(ClipFormat) const { return {}; }  // formats that are storages
  bool has(ClipFormat) const;
};
class COleDataSource : public DataObject {
 public:
  void CacheGlobalData(ClipFormat, std::string bytes);
  void CacheStorage(ClipFormat, ComPtr<IStorage>);
  void DelayRenderData(ClipFormat, std::function<std::string()>);
  void SetClipboard(std::shared_ptr<COleDataSource> self);
  std::vector<ClipFormat> formats() const override;
  std::optional<std::string> data(ClipFormat) const override;
  ComPtr<IStorage> storage(ClipFormat) const override;

 private:
  struct Entry {
    ClipFormat format;
    mutable std::string bytes;
    mutable std::function<std::string()> make;
    ComPtr<IStorage> storage;
  };
  std::vector<Entry> entries_;
};
std::shared_ptr<DataObject> clipboard();  // what is there now; never null
void clearClipboard();

enum DropEffect : uint32_t { DropNone = 0, DropCopy = 1, DropMove = 2, DropLink = 4 };
struct DropTarget {  // a window registers one; points are in its client area
  virtual ~DropTarget() = default;
  virtual DropEffect OnDragEnter(const DataObject&, uint32_t keys, Point) = 0;
  virtual DropEffect OnDragOver(const DataObject& d, uint32_t keys, Point p) { return OnDragEnter(d, keys, p); }
  virtual void OnDragLeave() {}
  virtual bool OnDrop(const DataObject&, DropEffect, Point) = 0;
};
void registerDropTarget(CWnd&, DropTarget*);  // null ends it
DropEffect DoDragDrop(CWnd& from, std::shared_ptr<DataObject>, uint32_t allowed);

}  // namespace vr
