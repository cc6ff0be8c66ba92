// What the stored forms of items have in common, and how lists of them are stored: a record with their count,
// the items, and an empty record.
#pragma once
#include "engine/analysis/items/association_item.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_records.h"
#include "report/sources/source_records.h"

namespace vr {

// The first step of each kind of field's item.
inline ErrorCode transferPlace(FieldSink& sink, DSFieldAssociationItem& item) {
  return item.TransferPlace(sink);
}

template <class V>
ErrorCode transferItemRecord(FieldSink& sink, V& item, uint16_t tag, Steps<V> steps) {
  return Transfer(sink, item, RecordForm<V>{tag, kSourceRecordVersion, /*lengthSize=*/4, steps});
}

// The report that is being stored or read; null without one.
inline RDReportDefinition* reportOf(const FieldSink& sink) {
  return sink.Records() ? definitionOf(*sink.Records()) : definitionOf(*sink.Archive());
}

// Stored indexes may be out of date: they give null then.
template <class T>
T* itemAt(const QMOwnerArray<T>& list, int64_t index) {
  return index >= 0 && index < list.GetSize() ? list[int32_t(index)] : nullptr;
}
template <class T>
T* itemAt(const std::vector<T*>& list, int64_t index) {
  return index >= 0 && index < std::ssize(list) ? list[size_t(index)] : nullptr;
}

// A class's part of the older form, which stands behind that of its base.
template <class F>
ErrorCode readArchivedPart(QMArchive& archive, ErrorCode failure, ErrorCode base, F&& readFields) {
  ErrorCode e = base ? base : beginOlderForm(archive);
  if (!e) e = readFields();
  return withCause(failure, e);
}

// What may be missing from an archive begins with a flag that says so, and a word for its kind. The kind
// is 0 if it is missing; others than those from 1 to `kinds` answer error::memoryFull.
inline ErrorCode readArchivedKind(QMArchive& archive, uint16_t kinds, uint16_t& kind) {
  int16_t missing;
  kind = 0;
  if (auto e = archive.ReadShort(missing); e || missing) return e;
  if (auto e = archive.ReadWord(kind)) return e;
  return kind < 1 || kind > kinds ? QMSetError(error::memoryFull) : 0;
}

// Empties a reference for as long as this lives, without releasing the field.
class SetAside {
 public:
  explicit SetAside(FieldReference& reference) : reference_(reference), field_(std::move(reference)) {}
  SetAside(const SetAside&) = delete;
  ~SetAside() { reference_ = std::move(field_); }

 private:
  FieldReference& reference_;
  FieldReference field_;
};

// ---- Lists

struct ListTags {
  uint16_t count, end;
};

inline ErrorCode transferCount(FieldSink& sink, ListTags tags, int64_t& count) {
  if (auto e = sink.Begin(tags.count, kSourceRecordVersion, 1)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  return sink.End();
}

// Stores each item by ErrorCode save(item).
template <class List, class F>
ErrorCode saveList(FieldSink& sink, ListTags tags, List& list, F&& save) {
  int64_t count = std::ssize(list);
  if (auto e = transferCount(sink, tags, count)) return e;
  for (auto& item : list)
    if (auto e = save(item)) return e;
  return writeMark(*sink.Records(), tags.end);
}

// Appends each item as ErrorCode load(V&) has read it.
template <class V, class F>
ErrorCode loadList(FieldSink& sink, ListTags tags, std::vector<V>& list, F&& load) {
  int64_t count = 0;
  if (auto e = transferCount(sink, tags, count)) return e;
  for (; count > 0; --count) {
    V item{};
    if (auto e = load(item)) return e;
    list.push_back(std::move(item));
  }
  return readMark(*sink.Records(), tags.end, QMTSLVStream::kEndOfContents);
}

template <class V, class F>
ErrorCode transferList(FieldSink& sink, ListTags tags, std::vector<V>& list, F&& transferItem) {
  return sink.IsStoring() ? saveList(sink, tags, list, transferItem)
                          : loadList(sink, tags, list, transferItem);
}

template <class Item>
ErrorCode transferItem(FieldSink& sink, std::unique_ptr<Item>& item) {
  if (sink.IsStoring()) return item->SaveTSLV(*sink.Records());
  item = std::make_unique<Item>();
  return item->LoadTSLV(*sink.Records());
}

// Leaves out the items that the filter refuses, when it stores them and when it reads them.
template <class Item>
ErrorCode transferItems(FieldSink& sink, ListTags tags, ItemList<Item>& items,
                        const std::type_identity_t<std::function<bool(const Item&)>>& admits = {}) {
  auto refused = [&](const std::unique_ptr<Item>& item) {
    return admits && !admits(*item);
  };
  if (sink.IsStoring()) {
    std::vector<Item*> stored;
    for (const std::unique_ptr<Item>& item : items)
      if (!refused(item)) stored.push_back(item.get());
    return saveList(sink, tags, stored, [&](Item* item) { return item->SaveTSLV(*sink.Records()); });
  }
  if (auto e = loadList(sink, tags, items, [&](auto& item) { return transferItem(sink, item); })) return e;
  std::erase_if(items, refused);
  return 0;
}

}  // namespace vr
