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
ErrorCode transferItem(FieldSink& sink, V& item, uint16_t tag, Steps<V> steps) {
  return Transfer(sink, item, RecordForm<V>{tag, kSourceRecordVersion, 4, steps});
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
ErrorCode readArchivedPart(QMArchive& archive, ErrorCode base, ErrorCode failure, F&& readFields) {
  ErrorCode e = base ? base : beginOlderForm(archive);
  if (!e) e = readFields();
  return e ? QMSetError(failure, e) : 0;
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

// Stores each item by ErrorCode save(item).
template <class List, class Save>
ErrorCode saveList(QMTSLVStream& stream, ListTags tags, List&& items, Save&& save) {
  int64_t count = int64_t(std::size(items));
  FieldSink sink(stream, true);
  if (auto e = sink.Begin(tags.count, kSourceRecordVersion, 1)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.End()) return e;
  for (auto&& item : items)
    if (auto e = save(item)) return e;
  return writeMark(stream, tags.end);
}

// Calls ErrorCode load() for each item that was stored. A list that does not come before the stop tag answers
// error::recordNotFound.
template <class Load>
ErrorCode loadList(QMTSLVStream& stream, ListTags tags, uint16_t stopTag, Load&& load) {
  int64_t count = 0;
  FieldSink sink(stream, false);
  sink.stopTag = stopTag;
  if (auto e = sink.Begin(tags.count, kSourceRecordVersion, 1)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.End()) return e;
  for (; count > 0; --count)
    if (auto e = load()) return e;
  return readMark(stream, tags.end, QMTSLVStream::kEndOfContents);
}

template <class Item>
ErrorCode SaveItems(QMTSLVStream& stream, ListTags tags, const ItemList<Item>& items) {
  return saveList(stream, tags, items, [&](auto& item) { return item->SaveTSLV(stream); });
}

// Appends what it reads.
template <class Item>
ErrorCode LoadItems(QMTSLVStream& stream, ListTags tags, ItemList<Item>& items,
                    uint16_t stopTag = QMTSLVStream::kEndOfContents) {
  return loadList(stream, tags, stopTag, [&]() -> ErrorCode {
    auto item = std::make_unique<Item>();
    if (auto e = item->LoadTSLV(stream)) return e;
    items.push_back(std::move(item));
    return 0;
  });
}

}  // namespace vr
