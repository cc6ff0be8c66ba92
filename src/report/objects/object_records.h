// What the readers and writers of report objects have in common.
#pragma once
#include "report/formats/format.h"
#include "report/formats/shared_format.h"
#include "report/objects/object_kind.h"

namespace vr {

class RDFieldManager;
class RDSection;

inline ErrorCode enterRecord(QMTSLVStream& stream, uint16_t tag) {
  uint16_t version = kRecordVersion;
  uint32_t length;
  return stream.FindRecord(tag, version, QMTSLVStream::kEndOfContents, length);
}

inline ErrorCode writeEndMark(QMTSLVStream& stream, uint16_t tag) {
  if (auto e = stream.BeginRecord(tag, kRecordVersion, 0)) return e;
  return stream.EndRecord();
}

inline ErrorCode readEndMark(QMTSLVStream& stream, uint16_t tag) {
  if (auto e = enterRecord(stream, tag)) return e;
  return stream.EndReadRecord();
}

// An object in a cell has the record of its plain kind inside its own.
template <class F>
ErrorCode writeInnerRecord(QMTSLVStream& stream, const ObjectKind& plain, F writeFields) {
  if (auto e = stream.BeginRecord(plain.recordTag, kRecordVersion, plain.lengthSize)) return e;
  if (auto e = writeFields()) return e;
  return stream.EndRecord();
}

template <class F>
ErrorCode readInnerRecord(QMTSLVStream& stream, const ObjectKind& plain, F readFields) {
  if (auto e = enterRecord(stream, plain.recordTag)) return e;
  if (auto e = readFields()) return e;
  return stream.EndReadRecord();
}

// Begins a class's part of an older report's archive. Storing answers error::notSupported.
inline ErrorCode beginOlderForm(QMArchive& archive) {
  return archive.IsStoring() ? QMSetError(error::notSupported) : archive.ReadVersion({kArchiveVersion});
}

// Reads a format and finishes it, or shares that of an object that is stored alike. `variant` must differ
// wherever `finish` would do something else with the same format.
template <class Format, class Finish>
ErrorCode readSharedFormat(QMTSLVStream& stream, SharedFormat<Format>& format, uint32_t variant,
                           Finish finish) {
  if (auto known = stream.SkipKnownRecords<Format>(variant)) {
    format = SharedFormat<Format>(std::move(known));
    return 0;
  }
  const uint64_t start = stream.GetPosition();
  if (auto e = format.own().ReadTSLV(stream)) return e;
  finish();
  format->values();  // A field format gathers them now, so that several threads can read it.
  if (!format->HoldsFormulas()) stream.RememberRecords(start, format.share(), variant);
  return 0;
}
template <class Format>
ErrorCode readSharedFormat(QMTSLVStream& stream, SharedFormat<Format>& format) {
  return readSharedFormat(stream, format, 0, [] {});
}

// ---- Fields
// Stores the field by kind and index within its report.
ErrorCode transferFieldReference(FieldSink&, FieldReference&);
// Reads a field that an older report archived as an object.
ErrorCode readArchivedField(QMArchive&, FieldReference&);
// Writes a word that says whether the field is null, then a description by which any report finds or makes
// it.
ErrorCode writeFieldOrNone(QMArchive&, const RDFieldDefinition*);
ErrorCode readFieldOrNone(QMArchive&, RDFieldManager&, RDSection*, FieldReference&);

}  // namespace vr
