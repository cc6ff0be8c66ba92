/*
 * Writes and reads the places of pairs, areas and sections, both as records in a stream and in an
 * archive. Saving, loading and serializing all end in the same `transfer` overloads, where the
 * sink knows the direction and the form, so the two directions share one layout. Each narrower
 * place first passes on the wider one that it extends, then adds a single value. The first error
 * code other than 0 ends the transfer and is returned.
 */
#include "report/bands/band_place.h"

#include "report/formats/format.h"

namespace vr {
namespace {

constexpr uint16_t kPairPlaceTag = 155, kAreaPlaceTag = 156, kSectionPlaceTag = 157;

// These records are so short that 1 byte holds their length.
ErrorCode begin(FieldSink& sink, uint16_t tag) {
  return sink.Begin(tag, sink.Records() ? kRecordVersion : kArchiveVersion, 1, kArchiveVersion);
}

ErrorCode transfer(FieldSink& sink, RDAreaPairIdentifier& place) {
  if (auto e = begin(sink, kPairPlaceTag)) return e;
  // The order of these calls is the stored layout; changing it would make existing data
  // unreadable.
  if (auto e = TransferValue(sink, place.kind, As::Compact)) return e;
  if (auto e = TransferValue(sink, place.groupNumber, As::Word)) return e;
  return sink.End();
}

// Declared ahead of the template, whose call for a section's place must find it. With only the
// pair's overload in sight, an area's place would pass as its base and lose the header flag.
ErrorCode transfer(FieldSink&, RDAreaIdentifier&);

// A record holds that of the wider place; in an archive the wider place comes first.
template <class Wider, class Value>
ErrorCode transferNarrowed(FieldSink& sink, uint16_t tag, Wider& wider, Value& value, As as) {
  // For a section, a stream gets 157 opened, 156 in it and 155 innermost, each closed after its
  // own value. An archive gets 155, 156 and 157 one after the other, each closed before the next
  // begins.
  if (sink.Records())
    if (auto e = begin(sink, tag)) return e;
  if (auto e = transfer(sink, wider)) return e;
  if (sink.Archive())
    if (auto e = begin(sink, tag)) return e;
  if (auto e = TransferValue(sink, value, as)) return e;
  return sink.End();
}

ErrorCode transfer(FieldSink& sink, RDAreaIdentifier& place) {
  return transferNarrowed<RDAreaPairIdentifier>(sink, kAreaPlaceTag, place, place.header, As::Short);
}

ErrorCode transfer(FieldSink& sink, RDSectionIdentifier& place) {
  return transferNarrowed<RDAreaIdentifier>(sink, kSectionPlaceTag, place, place.index, As::Word);
}

// Works on a copy, because `transfer` also serves reading and so wants a place that it may change.
template <class Place>
ErrorCode save(QMTSLVStream& stream, Place copy) {
  FieldSink sink(stream, true);
  return transfer(sink, copy);
}

template <class Place>
ErrorCode pass(FieldSink sink, Place& place) {
  return transfer(sink, place);
}

}  // namespace

ErrorCode RDAreaPairIdentifier::SaveTSLV(QMTSLVStream& stream) const {
  return save(stream, *this);
}
ErrorCode RDAreaPairIdentifier::LoadTSLV(QMTSLVStream& stream) {
  return pass({stream, false}, *this);
}
ErrorCode RDAreaPairIdentifier::Serialize(QMArchive& archive) {
  return pass(FieldSink(archive), *this);
}

ErrorCode RDAreaIdentifier::SaveTSLV(QMTSLVStream& stream) const {
  return save(stream, *this);
}
ErrorCode RDAreaIdentifier::LoadTSLV(QMTSLVStream& stream) {
  return pass({stream, false}, *this);
}
ErrorCode RDAreaIdentifier::Serialize(QMArchive& archive) {
  return pass(FieldSink(archive), *this);
}

ErrorCode RDSectionIdentifier::SaveTSLV(QMTSLVStream& stream) const {
  return save(stream, *this);
}
ErrorCode RDSectionIdentifier::LoadTSLV(QMTSLVStream& stream) {
  return pass({stream, false}, *this);
}
ErrorCode RDSectionIdentifier::Serialize(QMArchive& archive) {
  return pass(FieldSink(archive), *this);
}

}  // namespace vr
