/*
 * Prepares the text that an expert lets the user edit, and copies or compares texts by their
 * stored form. CopyText and HaveSameText both go through the bytes that storedTextOf writes, so
 * two texts are the same when their paragraphs are stored alike. CopyText reads those bytes into a
 * temporary object before it touches the target.
 */
#include "designer/experts/section_content.h"

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "report/bands/section.h"
#include "report/text/text_object.h"

namespace vr {

ExpertSectionContent::ExpertSectionContent() = default;
ExpertSectionContent::~ExpertSectionContent() = default;

RDTextObject* ExpertSectionContent::CreateTextObject(RDSection& section) {
  text = RDTextObject::makeTemporary(&section);
  text->SetWidth(section.GetWidth());  // as the report will have it
  if (text->SetText("")) text = nullptr;
  return text.get();
}

bool ExpertSectionContent::HasText() const {
  return text && text->GetCharacterCount() > 0;
}

bool ExpertSectionContent::HasContent() const {
  return picture || HasText();
}

static std::string storedTextOf(const RDTextObject& text) {
  QMMemFile file;
  QMArchive written(file, CArchive::store, text.GetDocument(), /*textInMemory=*/true);
  QMThrowError(text.WriteParagraphs(written));
  // Closed before Detach, so that what the archive still buffers gets into the bytes.
  QMThrowError(written.Close());
  return file.Detach();
}

bool HaveSameText(const RDTextObject& one, const RDTextObject& other) {
  return storedTextOf(one) == storedTextOf(other);
}

ErrorCode CopyText(const RDTextObject& from, RDTextObject& to) {
  return guarded([&]() -> ErrorCode {
    QMMemFile bytes(storedTextOf(from));
    QMArchive read(bytes, CArchive::load, to.GetDocument(), /*textInMemory=*/true);
    const std::unique_ptr<RDTextObject> copy = RDTextObject::makeTemporary(to.GetSection());
    if (auto e = copy->ReadParagraphs(read)) return e;

    // The old paragraphs leave the object, and those of the copy take their place.
    RDParagraphArray old, paragraphs;
    to.SetParagraphsOwner(old, nullptr);
    copy->SetParagraphsOwner(paragraphs, &to);
    // Each slot is set to null as its paragraph moves, so that the array does not keep what the
    // object now has.
    for (int32_t i = 0; i < paragraphs.GetSize(); ++i) to.AddParagraph(paragraphs.SetAt(At{i}, nullptr));
    to.RebuildFieldIndex();
    return to.OnParagraphsChanged();
  });
}

}  // namespace vr
