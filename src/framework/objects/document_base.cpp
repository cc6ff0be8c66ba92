/*
 * Names and numbers the streams of a document's storage, keeps the table of its object names, and
 * ties a nested document's lifetime to its root. Opening, testing and destroying a stream all
 * build its name through MakeStreamName, so they agree on it. Opening a stream and scanning the
 * storage both push nextStreamId above the ids they meet. Registered objects point back to the
 * document, which its destructor has to undo.
 */
#include "framework/objects/document_base.h"

#include <algorithm>
#include <charconv>

#include "framework/files/file.h"
#include "framework/objects/proxy.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"

namespace vr {

QMDocBase::~QMDocBase() {
  // An object that outlives the document would otherwise call into it from its own destructor, to
  // give its name back.
  names_.ForEach([](QMNamedObjectWithProxy& object) { object.nameSpace_ = nullptr; });
}

bool QMDocBase::MakeStreamName(std::string& name, std::string_view baseName, uint32_t id) {
  constexpr size_t kLongest = 31;  // that a storage takes
  name = std::string(baseName.empty() ? "Binary Data" : baseName) + " " + std::to_string(id) + "l";
  // A ten-digit id takes 12 characters with its space and the "l", so a base name of up to 19
  // characters fits with any id. The name is filled in even when the answer is false.
  return characterCount(name) <= kLongest;
}

std::unique_ptr<QMOleStreamFile> QMDocBase::OpenStreamFile(uint32_t id, uint32_t openFlags,
                                                           std::string_view baseName, IStorage* storage) {
  // The id counts as used even if the opening fails below.
  nextStreamId = std::max(nextStreamId, id + 1);  // id + 1 is 0 for the highest id
  if (!storage) storage = rootStorage.get();
  std::string name;
  if (!MakeStreamName(name, baseName, id) || !storage) return nullptr;
  auto file = std::make_unique<QMOleStreamFile>();
  ErrorCode e = openFlags & CFile::modeCreate ? file->CreateStream(*storage, name, openFlags)
                                              : file->OpenStream(*storage, name, openFlags);
  return e ? nullptr : std::move(file);
}

bool QMDocBase::StreamExists(uint32_t id, std::string_view baseName, IStorage* storage) const {
  if (!storage) storage = rootStorage.get();
  std::string name;
  std::vector<StorageStat> elements;
  return storage && MakeStreamName(name, baseName, id) && succeeded(storage->Elements(elements)) &&
         std::any_of(elements.begin(), elements.end(),
                     [&](auto& e) { return !e.isStorage && e.name == name; });
}

bool QMDocBase::DestroyStream(uint32_t id, std::string_view baseName) {
  std::string name;
  // Looks in the document's own storage only, unlike the two calls above, which accept another
  // one.
  return MakeStreamName(name, baseName, id) && rootStorage && rootStorage->DestroyElement(name) == S_OK;
}

void QMDocBase::RaiseNextStreamId(uint32_t stored) {
  nextStreamId = std::max(nextStreamId, stored);
  std::vector<StorageStat> elements;
  if (!rootStorage || failed(rootStorage->Elements(elements))) return;
  for (const StorageStat& element : elements) {
    // Without a space rfind gives npos, and npos + 1 is 0, so the whole name is looked at.
    // "DataSource1 7l" leaves "7l": the number is 7, the rest is "l", and nextStreamId becomes at
    // least 8.
    std::string_view last = std::string_view(element.name).substr(element.name.rfind(' ') + 1);
    uint32_t id = 0;
    const char* rest = std::from_chars(last.begin(), last.end(), id).ptr;
    if (std::string_view(rest, last.end()) == "l") nextStreamId = std::max(nextStreamId, id + 1);
  }
}

bool QMDocBase::RegisterNamedObject(QMNamedObjectWithProxy& object) {
  // Registering an object again under the name it holds succeeds too, as Add then answers the
  // object itself.
  return &names_.Add(object) == &object;
}

bool QMDocBase::UnregisterNamedObject(const QMNamedObjectWithProxy& object) {
  return names_.Remove(object);
}

QMNamedObjectWithProxy* QMDocBase::FindNamedObject(std::string_view name) const {
  return names_.Find(name);
}

uint32_t QMDocBase::NextKindNumber(uint16_t kind) {
  return ++kindNumbers_[kind];
}

uint32_t QMDocBase::ExternalAddRef() {
  if (root_) root_->ExternalAddRef();
  return COleDocument::ExternalAddRef();
}

uint32_t QMDocBase::ExternalRelease() {
  QMDocBase* root = root_;
  uint32_t left = COleDocument::ExternalRelease();  // this may be gone now
  // The root is released after the nested document, whose destruction may still need it.
  if (root) root->ExternalRelease();
  return left;
}

void* QMDocBase::GetInterface(const GUID& iid, bool addRef) {
  void* part = findPart(iid);
  // The reference is counted on the document, not on the part.
  if (part && addRef) ExternalAddRef();
  return part;
}

}  // namespace vr
