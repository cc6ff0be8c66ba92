// An object of another program as its storage holds it: what it is, the program's own data, which nobody else
// reads, and pictures of it. Nothing here needs that program.
#pragma once
#include <memory>
#include <vector>

#include "platform/ole/link_source.h"
#include "platform/ole/presentation.h"

namespace vr {

enum class OleKind : uint32_t {
  Linked = 1,
  Embedded = 2,
  Static = 3
};  // a static object is only its picture

inline constexpr GUID CLSID_StaticMetafile{"00000315-0000-0000-C000-000000000046"},
    CLSID_StaticDib{"00000316-0000-0000-C000-000000000046"},
    CLSID_StaticEnhMetafile{"00000319-0000-0000-C000-000000000046"},
    CLSID_Package{"0003000C-0000-0000-C000-000000000046"};

struct ObjectClass {
  GUID clsid;
  std::string userType;  // "Bitmap Image"
  std::string progId;    // "Paint.Picture"
};

class StoredObject {
 public:
  // The object lives in this storage from now on. Unknown and damaged streams stay as they are.
  static HRESULT load(ComPtr<IStorage>, std::unique_ptr<StoredObject>& out);

  OleKind kind() const { return kind_; }
  const ObjectClass& objectClass() const { return class_; }

  // The extent of its picture, in hundredths of a millimetre. Where an aspect has no picture, another's
  // serves.
  std::optional<Size> extent(uint32_t aspect = DVASPECT_CONTENT) const;
  void Draw(CDC&, Rect, uint32_t aspect = DVASPECT_CONTENT) const;  // without a picture: an empty frame
  std::optional<Presentation> presentation(uint32_t aspect = DVASPECT_CONTENT) const;
  std::optional<std::string> data(ClipFormat) const;  // its picture of the whole in this format
  HRESULT setPresentation(const Presentation&);       // Replaces the picture of the same aspect.

  const LinkSource* link() const { return link_ ? &*link_ : nullptr; }
  HRESULT setLink(const LinkSource&);

  IStorage* storage() const { return storage_.get(); }  // null between handOffStorage and takeStorage
  HRESULT save(IStorage& to);  // Writes all that it has. Saving to its own storage writes nothing.
  void handOffStorage() { storage_ = nullptr; }
  void takeStorage(ComPtr<IStorage>);  // The new storage must hold the same already.

 private:
  struct Picture {
    std::string stream;
    uint32_t aspect;
    Size extent;
    std::shared_ptr<const DecodedPresentation> decoded;
  };
  explicit StoredObject(ComPtr<IStorage> s) : storage_(std::move(s)) {}
  const Picture* picture(uint32_t aspect) const;
  void findPictures() const;

  ComPtr<IStorage> storage_;
  OleKind kind_ = OleKind::Embedded;
  ObjectClass class_;
  std::optional<LinkSource> link_;
  mutable std::vector<Picture> pictures_;  // decoded when first asked for: many objects are never looked at
  mutable bool searched_ = false;
};

// Fill an empty storage with a new object.
HRESULT storeObject(IStorage& to, const ObjectClass&, const Presentation*, const LinkSource* = nullptr);
HRESULT storeStatic(IStorage& to, const Presentation&);

HRESULT writeStream(IStorage&, std::string_view name, std::string_view bytes);
std::optional<std::string> readStream(IStorage&, std::string_view name);  // none: missing or unreadable

}  // namespace vr
