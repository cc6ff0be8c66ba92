// What a field's record goes to or comes from. The records of a field nest, from its own class down to 113.
#pragma once
#include "framework/objects/record_form.h"
#include "report/fields/field_definition.h"

namespace vr {

inline constexpr uint16_t kFieldRecordVersion = 0x700;
inline constexpr uint16_t kFieldArchiveVersion = 0x500;

class FieldRecordSink : public FieldSink {
 public:
  FieldRecordSink(QMTSLVStream& stream, bool storing, RDFieldDefinition& field)
      : FieldSink(stream, storing), field_(field) {}
  // Call it first if the header of the outermost record has been read already.
  void MarkEntered() { entered_ = true; }

  template <class F>
  ErrorCode Record(uint16_t tag, int lengthSize, F&& transferContent) {
    if (!std::exchange(entered_, false))
      if (auto e = Begin(tag, kFieldRecordVersion, lengthSize)) return e;
    if (auto e = transferContent()) return e;
    return End();
  }
  bool HasMore() { return IsStoring() || BytesLeft() > 0; }  // older records end early
  bool StoresOlderFormat() const { return IsStoring() && SaveFormat() == OlderFormat; }

  // Storing writes the arguments. Reading keeps the references, in their order, for Resolve.
  ErrorCode Reference(const RDFieldDefinition*);
  ErrorCode References(std::span<RDFieldDefinition* const>);  // with their count
  ErrorCode Resolve(DeferredFieldReferences* laterOrNull);

 private:
  RDFieldDefinition& field_;
  bool entered_ = false;
  DeferredFieldReferences read_;
};

// Gives one field for each reference, null where none was stored. Answers error::unsupportedVersion if a
// field is missing.
ErrorCode findStoredFields(std::span<const DeferredFieldReference>, std::vector<RDFieldDefinition*>&);
ErrorCode readArchivedFields(QMArchive&, std::vector<RDFieldDefinition*>&);  // a count, then the objects

// Writes a word that says whether there is a field, then its embedded description.
ErrorCode writeOptionalDescription(QMArchive&, const RDFieldDefinition*);

}  // namespace vr
