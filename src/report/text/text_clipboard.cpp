// Text on the clipboard, and text that comes as RTF or HTML.
//
//   "Vantrel Reports Text Format"   an archive: the count of paragraphs (2 bytes), then each paragraph
//   "Vantrel Reports Home Report"   the report that its fields belong to (home_report.h)
#include "framework/files/memory_file.h"
#include "platform/ole/ole.h"
#include "report/definition/report_definition.h"
#include "report/objects/home_report.h"
#include "report/text/editor/engine_binding.h"
#include "report/text/text_object.h"

namespace vr {

// Windows gives the same number for the same name each time, so it can be asked for anew at every
// call.
uint16_t RDTextObject::GetOwnClipboardFormat() {
  return RegisterClipboardFormat("Vantrel Reports Text Format");
}

// ---- Copying

std::unique_ptr<RDTextObject> RDTextObject::CopySelectionObject() const {
  // Null has two meanings, no editor or a failed copy, and the caller tells them apart by engine_.
  Ref<RDRichTextDocument> selection = engine_ ? engine_->CopySelection() : nullptr;
  if (!selection) return nullptr;
  selection->UseMeasuringContext(GetPaigeManager());
  std::unique_ptr<RDTextObject> copy = makeTemporary(GetSection());
  copy->SetEngineDocument(std::move(selection));
  return copy;
}

// With an editor its selection is copied, without one the whole text. The selection first exists
// only in the copy's editor, so its paragraphs are read back before WriteParagraphs needs them.
ErrorCode RDTextObject::CopyToDataSource(COleDataSource& source) {
  return guarded([&]() -> ErrorCode {
    const std::unique_ptr<RDTextObject> selection = CopySelectionObject();
    if (engine_ && !selection) return QMSetError(error::memoryFull);
    if (auto e = selection ? selection->SyncParagraphsFromEngine() : 0) return e;
    const RDTextObject& copied = selection ? *selection : *this;

    QMMemFile file;
    QMArchive archive(file, CArchive::store, GetDocument(), /*textInMemory=*/true);
    ErrorCode failure = copied.WriteParagraphs(archive);
    if (!failure) failure = archive.Close();
    // The block is handed over only after the archive has closed without failure, so half an
    // archive is not offered.
    if (!failure) source.CacheGlobalData(GetOwnClipboardFormat(), file.Detach());
    // Plain text is offered even if the archive failed. The failure is still returned, and the
    // home report is then left out.
    source.CacheGlobalData(CF_UNICODETEXT, copied.GetText(true));
    return failure ? failure : offerHomeReport(source, GetReportDefinition());
  });
}

// ---- Pasting

ErrorCode RDTextObject::PasteFromDataObject(const DataObject& data, uint16_t format) {
  return guarded([&]() -> ErrorCode {
    const ClipFormat own = GetOwnClipboardFormat(), html = RegisterClipboardFormat("HTML Format"),
                     rtf = RegisterClipboardFormat("Rich Text Format");
    // A wish for plain text rules out the richer formats. Otherwise the first one present counts,
    // in the order own format, HTML, RTF, and plain text comes last.
    auto takes = [&](ClipFormat offered) {
      return format != CF_TEXT && format != CF_UNICODETEXT && data.has(offered);
    };
    if (format == own || takes(own)) {
      QMMemFile file(data.data(own).value_or(""));
      QMArchive archive(file, CArchive::load, GetDocument(), /*textInMemory=*/true);
      return ReadParagraphs(archive);
    }
    if (takes(html)) return pasteThroughEngine(&RDRichTextDocument::PasteHtml, data.data(html).value_or(""));
    if (takes(rtf)) {
      // A format that is announced may still not be delivered, so RTF without data is an error.
      const std::optional<std::string> block = data.data(rtf);
      return block ? pasteThroughEngine(&RDRichTextDocument::PasteRtf, *block)
                   : QMSetError(error::notImplemented);
    }
    const std::optional<std::string> text = data.data(CF_UNICODETEXT);
    // Data without any text is no failure, and the object keeps what it has.
    if (!text) return 0;
    simpleText = true;
    return SetText(*text);
  });
}

// The editor does the reading and the paragraphs are then taken from it. A failed paste returns
// before that, so the paragraphs keep their former content.
ErrorCode RDTextObject::pasteThroughEngine(ErrorCode (RDRichTextDocument::*paste)(std::string_view),
                                           std::string_view block) {
  if (auto e = EnsureEngineDocumentLoaded()) return e;
  if (auto e = (*engine_.*paste)(block)) return e;
  return SyncParagraphsFromEngine();
}

// ---- Importing

ErrorCode RDTextObject::ImportText(std::string_view text, VRTextFormat kind,
                                   const RDFontColourInstance* look) {
  if (kind != vrRTFText && kind != vrHTMLText) return QMSetError(error::notImplemented);
  return guarded([&]() -> ErrorCode {
    if (auto e = EnsureEngineDocument()) return e;
    if (look) {
      // Both changes below go through changeWholeText, which leaves the caret at the start. The
      // selection is put back because an import at position 0 goes in where the selection stands.
      const TextRange selection = engine_->GetSelection();
      setDesignColour(look->colour);
      if (look->font) ApplyCharFormat(look->font->GetCharFormat());
      engine_->SetSelection(selection);
    }
    if (auto e = ImportFromGlobal(/*path=*/{}, text, /*position=*/0)) return e;
    // A colour other than black also replaces those that the imported text has.
    if (look && look->colour != Color{}) setDesignColour(look->colour);
    return 0;
  });
}

// A position above 0 is selected for the import and the former selection restored afterwards; 0
// leaves the selection alone. The path and the block go on to the editor as they come.
ErrorCode RDTextObject::ImportFromGlobal(const std::string& path, std::optional<std::string_view> block,
                                         int32_t position) {
  if (auto e = EnsureEngineDocument()) return e;
  EngineLock lock;  // All documents share the default font.
  const TextRange selection = engine_->GetSelection();
  // The font at the selection serves as the default during the import. The font for new text takes
  // over below, still under the lock.
  engine_->SetDefaultFont(engine_->GetFontAndStyle());
  if (position > 0) engine_->SetSelection({position, position});
  // The failure is kept and not returned at once, so that the selection, the default font and the
  // lock are dealt with first.
  const ErrorCode failure = guarded([&] { return engine_->ImportFile(path, block); });
  if (position > 0) engine_->SetSelection(selection);
  if (const LogicalFont* font = newTextFont()) engine_->SetDefaultFont(font->GetKey());
  lock.Unlock();
  // The paragraphs are read even after a failed import, so that they agree with whatever the
  // editor took in. The import's own failure is reported before one from reading.
  const ErrorCode unread = SyncParagraphsFromEngine();
  return failure ? failure : unread;
}

// A temporary object in the owner's section does the import. Its paragraphs name it as their
// owner, so they are handed to the lasting one before it is destroyed. On a failed import the
// result is not touched.
ErrorCode RDTextObject::ImportParagraphs(std::string_view text, VRTextFormat kind,
                                         const RDFontColourInstance& look, RDReportObject& owner,
                                         RDParagraphArray& result) {
  const std::unique_ptr<RDTextObject> importer = makeTemporary(owner.GetSection());
  if (auto e = importer->ImportText(text, kind, &look)) return e;
  importer->SetParagraphsOwner(result, &owner);
  return 0;
}

}  // namespace vr
