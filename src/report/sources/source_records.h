// What the readers and writers of the directory of saved data, and of the streams beside it, have in common.
#pragma once
#include "framework/objects/record_form.h"

namespace vr {

inline constexpr uint16_t kSourceRecordVersion = 0x701;
inline constexpr uint16_t kDirectoryEnd = 2;
inline constexpr uint16_t kEndOfDataSource = 47;  // closes a data source that stores records of its own

template <class V>
ErrorCode writeRecord(QMTSLVStream& stream, std::type_identity_t<V>& v, const RecordForm<V>& form) {
  FieldSink sink(stream, true);
  return Transfer(sink, v, form);
}

template <class V>
ErrorCode readRecord(QMTSLVStream& stream, std::type_identity_t<V>& v, const RecordForm<V>& form,
                     uint16_t stopTag) {
  FieldSink sink(stream, false);
  sink.stopTag = stopTag;
  return Transfer(sink, v, form);
}

// Single values, one after another.
template <class... T>
ErrorCode TransferValues(FieldSink& sink, As as, T&... values) {
  ErrorCode e;
  static_cast<void>(((e = TransferValue(sink, values, as)) || ...));
  return e;
}

// A record without a value.
inline ErrorCode writeMark(QMTSLVStream& stream, uint16_t tag, uint16_t version = kSourceRecordVersion) {
  if (auto e = stream.BeginRecord(tag, version, 0)) return e;
  return stream.EndRecord();
}

inline ErrorCode readMark(QMTSLVStream& stream, uint16_t tag, uint16_t stopTag,
                          uint16_t version = kSourceRecordVersion) {
  uint32_t length;
  if (auto e = stream.FindRecord(tag, version, stopTag, length)) return e;
  return stream.EndReadRecord();
}

struct SourceHeader {
  uint16_t kind = 0;
  bool hasAlerts = false;
};
inline constexpr Step<SourceHeader> kSourceHeaderSteps[] = {
    field<&SourceHeader::kind>(As::Compact),
    field<&SourceHeader::hasAlerts>(As::Short, {.group = 1}),
};
inline constexpr RecordForm<SourceHeader> kSourceHeaderForm{54, kSourceRecordVersion, 1, kSourceHeaderSteps};

}  // namespace vr
