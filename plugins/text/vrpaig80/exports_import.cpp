// Text from other programs.
#include "framework/base/text.h"
#include "platform/base/error.h"
#include "platform/base/text.h"
#include "platform/system/file.h"
#include "plugins/text/vrpaig80/exports.h"
#include "plugins/text/vrpaig80/import.h"

namespace vr::textEngine {
namespace {

// Plain text brings no formats along: it gets the default style, but the paragraph format of the
// place where it goes in.
Piece plainPiece(std::string_view text, const Document& document) {
  const StyleRef style = defaultStyle(*document.globals);
  const ParagraphStyleRef& format = document.text.formatAt(document.text.selection.range().begin);
  return pieceOf(textOfFile(text), style, format);
}

void insertImported(Document& document, std::string_view text, EngineImport kind) {
  const StyleRef style = defaultStyle(*document.globals);
  // Every kind other than Rtf and Html is read as plain text.
  document.text.paste(kind == EngineImport::Rtf    ? readRtf(text, style->look)
                      : kind == EngineImport::Html ? readHtml(text, style->look)
                                                   : plainPiece(text, document));
}

}  // namespace

void pgXpaste(EngineDocument* reference, uint32_t, EngineMemory* memory, EngineImport kind) {
  // This entry has no draw parameter and does not repaint. The memory stays the caller's.
  change(reference, 0, [&](Document& document) {
    insertImported(document, {static_cast<const char*>(memory->records), size_t(memory->count)}, kind);
  });
}

int32_t pgXimportFile(EngineDocument* reference, uint32_t, CFile* file) {
  try {
    std::string text(file->GetLength(), '\0');
    // Read() may deliver less than the length promised; cutting the buffer keeps zero bytes out of
    // the text.
    text.resize(file->Read(text.data(), text.size()));
    // The detected format is cast as it is, so its numbers must match those of EngineImport.
    insertImported(Document::from(reference), text, EngineImport(QMDetectTextFormat(text)));
    return 0;
  } catch (const CFileException& failure) {
    // 0 means success, so the caller gets the cause of a file error, and the generic one for any
    // other failure.
    return failure.cause;
  } catch (...) {
    return CFileException::genericException;
  }
}

}  // namespace vr::textEngine
