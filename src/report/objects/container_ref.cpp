/*
 * Reads, writes and keeps the place of an object, which is an offset in a section or in another
 * object. Records hold only the offset, so Load picks the kind by the record's tag and leaves
 * section and container to be set afterwards, while archives name the section or container too. A
 * place inside another object registers as a dependent of that object, adds its own offset to the
 * object's current position, and lets go when told that the object is deleted.
 */
#include "report/objects/container_ref.h"

#include "report/bands/section.h"
#include "report/objects/object_records.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// Limits each coordinate on its own: (-5, 30) becomes (0, 30).
Point notNegative(Point p) {
  return {std::max(p.x, 0), std::max(p.y, 0)};
}

std::unique_ptr<RDContainerRef> makeForTag(uint16_t tag) {
  switch (tag) {
    case RDSectionContainerRef::kTag: return std::make_unique<RDSectionContainerRef>();
    case RDGridObjectContainerRef::kTag: return std::make_unique<RDGridObjectContainerRef>();
    case RDGridSectionHeadingContainerRef::kTag: return std::make_unique<RDGridSectionHeadingContainerRef>();
  }
  return nullptr;
}

}  // namespace

// The result stays null until the record was read to its end, so a caller never gets a half-read
// place.
ErrorCode RDContainerRef::Load(QMTSLVStream& stream, std::unique_ptr<RDContainerRef>& result) {
  result = nullptr;
  uint16_t tag, version;
  uint32_t length;
  if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
  auto reference = makeForTag(tag);
  if (!reference) return QMSetError(error::notSupported);
  Point offset;
  if (auto e = stream.ReadCompactPoint(offset)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  reference->SetPosition(notNegative(offset));
  result = std::move(reference);
  return 0;
}

ErrorCode RDContainerRef::SerializeEx(QMArchive& archive) {
  return beginOlderForm(archive);
}

ErrorCode RDPlacedContainerRef::SaveTSLV(QMTSLVStream& stream) {
  if (!tag_) return QMSetError(error::notImplemented);  // the file format has no record for these kinds
  if (auto e = stream.BeginRecord(tag_, kRecordVersion, 1)) return e;
  if (auto e = stream.WriteCompactPoint(offset_)) return e;
  return stream.EndRecord();
}

ErrorCode RDPlacedContainerRef::readArchivedSection(QMArchive& archive) {
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadBorrowedObject(section_)) return e;
  return readArchivedOffset(archive);
}

ErrorCode RDPlacedContainerRef::readArchivedOffset(QMArchive& archive) {
  if (auto e = archive.ReadPoint(offset_)) return e;
  // This sets the member directly, because SetPosition does nothing in the report and text kinds,
  // which also read their offset here.
  offset_ = notNegative(offset_);
  return 0;
}

ErrorCode RDSectionContainerRef::SerializeEx(QMArchive& archive) {
  return readArchivedSection(archive);
}

ErrorCode RDReportContainerRef::SerializeEx(QMArchive& archive) {
  if (auto e = readArchivedSection(archive)) return e;
  // The archive has a second place, which nobody needs.
  RDSection* secondSection = nullptr;
  Point secondPosition;
  if (auto e = archive.ReadBorrowedObject(secondSection)) return e;
  return archive.ReadPoint(secondPosition);
}

RDObjectContainerRef::RDObjectContainerRef(uint16_t tag, RDReportObject* container, Point offset)
    : RDPlacedContainerRef(tag, container ? container->GetSection() : nullptr, offset) {
  SetContainer(container);
}

// The old container is left before the new one is joined, so at most one container reports to this
// place. Null only ends the tie, as the destructor needs.
void RDObjectContainerRef::SetContainer(RDReportObject* container) {
  if (container_) container_->RemoveDependent(this);
  container_ = container;
  if (container_) container_->AddDependent(this);
}

// After the container is deleted, the offset alone counts as the position.
void RDObjectContainerRef::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint == HintDeleted && source == container_) SetContainer(nullptr);
}

// An object without any container reference also gives null, as the cast passes null through.
RDReportObject* ContainerOf(const RDReportObject& object) {
  const auto* place = dynamic_cast<const RDObjectContainerRef*>(object.GetContainerRef());
  return place ? place->GetContainer() : nullptr;
}

// Containers can be nested, since the container's position may come from its own container. With a
// container at (100, 200) and an offset of (10, 5), the object is at (110, 205).
Point RDObjectContainerRef::GetPosition() const {
  return container_ ? container_->GetPosition() + GetOffset() : GetOffset();
}

ErrorCode RDObjectContainerRef::readArchivedContainer(QMArchive& archive) {
  if (auto e = beginOlderForm(archive)) return e;
  RDReportObject* container = nullptr;
  if (auto e = archive.ReadBorrowedObject(container)) return e;
  // A container has its own place before its contents come. So no object of a forged file lies inside itself.
  if (container && !container->GetContainerRef()) return QMSetError(error::notSupported);
  SetContainer(container);
  SetSection(container ? container->GetSection() : nullptr);
  return readArchivedOffset(archive);
}

RDGridSectionHeadingContainerRef::RDGridSectionHeadingContainerRef(RDReportObject* heading, Point offset)
    : RDObjectContainerRef(kTag, heading, offset) {
  // The base class has already taken the heading's section; that of the grid which owns the
  // heading replaces it.
  if (RDReportObject* grid = heading ? heading->GetOwningGridObject() : nullptr)
    SetSection(grid->GetSection());
}

// Asks the container on each call, so the section stored in the base class plays no part for this
// kind.
RDSection* RDTextContainerRef::GetSection() const {
  return GetContainer() ? GetContainer()->GetSection() : nullptr;
}

}  // namespace vr
