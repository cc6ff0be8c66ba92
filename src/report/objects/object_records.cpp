/*
 * Moves references to fields in and out of records and archives, either as a reference within the
 * report or as a description of the whole field. The archive readers fetch the field into a local
 * pointer and set the reference last, so an error leaves the old reference in place.
 */
#include "report/objects/object_records.h"

#include "report/fields/field_manager.h"

namespace vr {

ErrorCode readArchivedField(QMArchive& archive, FieldReference& reference) {
  RDFieldDefinition* field = nullptr;
  if (auto e = RDFieldDefinition::ReadArchived(archive, field)) return e;
  reference.Set(field);
  return 0;
}

ErrorCode transferFieldReference(FieldSink& sink, FieldReference& reference) {
  if (QMTSLVStream* records = sink.Records())
    return sink.IsStoring() ? reference.Save(*records) : reference.Load(*records);
  // A sink without records has an archive.
  RDFieldManager* fields = fieldManagerOf(*sink.Archive());
  if (!fields) return QMSetError(error::notSupported);
  if (sink.IsStoring()) return fields->WriteFieldReferenceArchive(reference.get(), *sink.Archive());
  RDFieldDefinition* field = nullptr;
  if (auto e = fields->ReadFieldReferenceArchive(field, *sink.Archive())) return e;
  reference.Set(field);
  return 0;
}

ErrorCode writeFieldOrNone(QMArchive& archive, const RDFieldDefinition* field) {
  // For a null field, e is 0 after the flag is written, so the flag alone is stored and success
  // returned.
  if (auto e = archive.WriteBool(!field); e || !field) return e;
  return field->WriteEmbeddedDescription(archive);
}

ErrorCode readFieldOrNone(QMArchive& archive, RDFieldManager& fields, RDSection* section,
                          FieldReference& reference) {
  uint16_t none = 0;
  RDFieldDefinition* field = nullptr;
  if (auto e = archive.ReadWord(none)) return e;
  // A nonzero word means that no description follows. The reference is then set to null, whatever
  // it held before.
  if (auto e = none ? 0 : fields.ReadEmbeddedField(archive, field, section)) return e;
  reference.Set(field);
  return 0;
}

}  // namespace vr
