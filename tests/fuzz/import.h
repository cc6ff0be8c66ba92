// What must hold of all that is imported, however damaged the input is.
#pragma once
#include <cstdlib>

#include "platform/base/text.h"
#include "plugins/text/vrpaig80/import.h"

using Reader = vr::textEngine::Piece(std::string_view, const vr::textEngine::CharacterStyle&);

inline int fuzzImport(Reader read, const uint8_t* data, size_t size) {
  using namespace vr;
  using namespace vr::textEngine;
  const auto must = [](bool holds) {
    if (!holds) abort();
  };
  const Piece piece = read({reinterpret_cast<const char*>(data), size}, {.face = "Serif"});
  // Input of no bytes is tried too, so a reader has to give at least one paragraph even then.
  must(!piece.paragraphs.empty());
  for (const Paragraph& paragraph : piece.paragraphs) {
    must(paragraph.format && paragraph.end);
    const Run* before = nullptr;
    for (const Run& run : paragraph.runs) {
      // An empty run fails here, so a reader has to drop runs that hold no text.
      must(run.characters > 0 && size_t(run.characters) == characterCount(run.text));
      must(isValidText(run.text) && run.text.find_first_of("\r\n") == run.text.npos);
      // Neighbouring runs must differ in style, or they should have been one run. The pointer
      // starts at null in each paragraph, so runs on both sides of a paragraph's end may share a
      // style.
      must(!before || before->style != run.style);
      must(run.style->look.halfPoints > 0 && characterCount(run.style->look.face) <= 63);
      before = &run;
    }
  }
  return 0;
}
