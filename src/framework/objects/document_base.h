// A document as its parts see it: a storage with numbered streams, a space of names, and a place among
// documents. What opens, saves and shows it is QMDoc.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "errors.h"
#include "framework/objects/name_table.h"
#include "platform/ole/document.h"

namespace vr {

class QMNamedObjectWithProxy;
class QMOleStreamFile;

class QMDocBase : public COleDocument {
 public:
  QMDocBase() = default;
  explicit QMDocBase(QMDocBase& parent) : parent_(&parent), root_(&parent.GetRootDocument()) {}
  ~QMDocBase() override;  // named objects may outlive it

  QMDocBase* GetParentDocument() const { return parent_; }  // null for the root, and once the parent is gone
  QMDocBase& GetRootDocument() { return root_ ? *root_ : *this; }
  const QMDocBase& GetRootDocument() const { return root_ ? *root_ : *this; }
  bool IsRootDocument() const { return !root_; }

  // ---- Streams are named by a base name and an id: "DataSource1 7l". Without a storage, it is the
  // document's.
  // Answers false if the name is too long.
  static bool MakeStreamName(std::string& name, std::string_view baseName, uint32_t id);
  // Opens a stream of the document. With CFile::modeCreate it is made. Null when it cannot be had.
  std::unique_ptr<QMOleStreamFile> OpenStreamFile(uint32_t id, uint32_t openFlags,
                                                  std::string_view baseName = {}, IStorage* = nullptr);
  bool StreamExists(uint32_t id, std::string_view baseName = {}, IStorage* = nullptr) const;
  bool DestroyStream(uint32_t id, std::string_view baseName = {});
  // Whether files of its version have the side stream of an archive with this id. 257 holds names.
  virtual bool IsFeatureSupported(uint16_t feature) const { return feature == 257; }
  uint32_t nextStreamId = 1;  // above all that were opened

  // ---- Names count in any letter case.
  // An object keeps its name until it is unregistered. Answers false if another one has registered it.
  bool RegisterNamedObject(QMNamedObjectWithProxy&);
  bool UnregisterNamedObject(const QMNamedObjectWithProxy&);
  QMNamedObjectWithProxy* FindNamedObject(std::string_view name) const;
  uint32_t NextKindNumber(uint16_t kind);  // 1, 2, 3, ... for default names

  // A client of a document within a document holds the root too, which lets go last.
  uint32_t ExternalAddRef() override;
  uint32_t ExternalRelease() override;
  void* GetInterface(const GUID& iid, bool addRef);  // null when it has none

 protected:
  void LeaveParent() { parent_ = nullptr; }
  // A save draws ids after it has stored the next one, so the ids found in the storage count too.
  void RaiseNextStreamId(uint32_t stored);

 private:
  QMDocBase* parent_ = nullptr;
  QMDocBase* const root_ = nullptr;
  NameTable names_;
  std::unordered_map<uint16_t, uint32_t> kindNumbers_;
};

}  // namespace vr
