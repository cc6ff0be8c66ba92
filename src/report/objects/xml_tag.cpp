/*
 * Keeps the attributes of an XML tag, finds the report objects that supply their values, and
 * stores and reads the tag. One routine, transfer, does both directions for record streams and
 * archives; the public methods only make the sink that tells it which. Attributes that are read
 * pass through AddAttribute, so names stay unique. Only the name of a source is stored, not its
 * object, so ResolveAttributes has to run with the report before sourceObject can be used after
 * loading.
 */
#include "report/objects/xml_tag.h"

#include <unicode/uchar.h>

#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/object_records.h"
#include "report/objects/report_object.h"
#include "report/objects/xml_source.h"

namespace vr {
namespace {

constexpr uint16_t kStartTag = 337, kEndTag = 338, kAttributeTag = 339;

// The order is the stored order. Archives take just the first four steps, so a new one must not go
// before secondFlag.
constexpr Step<RDXmlAttribute> kAttributeSteps[] = {
    field<&RDXmlAttribute::name>(As::Text),
    field<&RDXmlAttribute::literal>(As::Compact),
    field<&RDXmlAttribute::sourceName>(As::Text),
    field<&RDXmlAttribute::text>(As::Text),
    field<&RDXmlAttribute::secondFlag>(As::Compact, {.group = 1}),  // not in archives
};
constexpr RecordForm<RDXmlAttribute> kAttributeForm{kAttributeTag, kRecordVersion, 1, kAttributeSteps};

}  // namespace

RDReportObject* FindXmlSource(const RDReportDefinition& report, const RDXmlAttribute& attribute) {
  if (attribute.literal) return nullptr;
  // If several objects show the field, the first in section order is taken.
  for (RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects())
      if (object->IsFieldObject() && object->GetFieldDefinition() &&
          object->GetFieldDefinition()->GetFormulaName() == attribute.sourceName)
        return object.get();
  return nullptr;
}

// Judges one character without its position, so a digit passes although an XML name may not begin
// with one.
bool IsXmlNameChar(char32_t c) {
  return u_isalnum(UChar32(c)) || c == '_' || c == '-' || c == ':' || c == '.';
}

int32_t RDXmlTag::FindAttribute(std::string_view wanted) const {
  const auto found = std::ranges::find(attributes_, wanted, &RDXmlAttribute::name);
  return found == attributes_.end() ? kNotFound : int32_t(found - attributes_.begin());
}

void RDXmlTag::AddAttribute(RDXmlAttribute attribute) {
  // The new attribute goes to the end: adding `a` to a, b, c gives b, c, a. Indexes from
  // FindAttribute may no longer fit afterwards.
  std::erase_if(attributes_, [&](auto& own) { return own.name == attribute.name; });
  attributes_.push_back(std::move(attribute));
}

void RDXmlTag::ResolveAttributes(const RDReportDefinition& report) {
  for (RDXmlAttribute& attribute : attributes_) {
    attribute.sourceObject = FindXmlSource(report, attribute);
    // An attribute without an object becomes literal, and FindXmlSource then answers null for it
    // on later calls as well.
    attribute.literal = !attribute.sourceObject;
  }
}

ErrorCode RDXmlTag::transfer(FieldSink& sink) {
  QMTSLVStream* records = sink.Records();
  int32_t reserved = 0;
  // When reading, Count replaces this with the stored number.
  int64_t count = int64_t(attributes_.size());
  if (auto e = records ? sink.Begin(kStartTag, kRecordVersion, 2) : 0) return e;
  if (auto e = sink.Text(name)) return e;
  if (auto e = records ? TransferValue(sink, reserved, As::Compact) : 0) return e;
  if (auto e = TransferValue(sink, suppressed, As::Short)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = records ? sink.End() : 0) return e;

  // Waits until the head has been read, so a failure there leaves the old attributes.
  if (!sink.IsStoring()) attributes_.clear();
  for (int64_t i = 0; i < count; ++i) {
    RDXmlAttribute read;
    RDXmlAttribute& attribute = sink.IsStoring() ? attributes_[i] : read;
    if (auto e = records
                     ? Transfer(sink, attribute, kAttributeForm)
                     : TransferFields<RDXmlAttribute>(sink, attribute, std::span(kAttributeSteps).first(4)))
      return e;
    // If a name occurs twice in the stored data, the later attribute wins.
    if (!sink.IsStoring()) AddAttribute(std::move(read));
  }
  // Archives have neither the start record nor the end mark.
  if (!records) return 0;
  return sink.IsStoring() ? writeEndMark(*records, kEndTag) : readEndMark(*records, kEndTag);
}

ErrorCode RDXmlTag::SaveToStream(QMTSLVStream& stream) const {
  FieldSink sink(stream, true);
  return const_cast<RDXmlTag*>(this)->transfer(sink);
}

ErrorCode RDXmlTag::LoadTags(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  return transfer(sink);
}

// ReadTags writes too, if the archive is one that stores. Writing does not change the tag.
ErrorCode RDXmlTag::WriteTags(QMArchive& archive) const {
  return const_cast<RDXmlTag*>(this)->ReadTags(archive);
}

ErrorCode RDXmlTag::ReadTags(QMArchive& archive) {
  FieldSink sink(archive);
  return transfer(sink);
}

}  // namespace vr
