/*
 * Gathers the glyphs that pages use from one font and writes them as a composite PDF font with
 * two-byte codes. add() fills glyphs_, which is indexed by glyph number and where a length other
 * than 0 marks a glyph as used; it also hands back the escaped code for the page. write() reads
 * the same list for the subset, the character map, the name's tag and the widths. It has to come
 * after the last add(), or later glyphs would be missing from the file.
 */
#include "platform/print/pdf_font.h"

#include <ft2build.h>
#include <hb-subset.h>
#include FT_FREETYPE_H
#include FT_CID_H

#include "platform/base/text.h"
#include "platform/print/pdf_writer.h"

namespace vr {
namespace {

// Takes over the caller's reference to the blob. The bytes are copied first, as the data may go
// with it.
std::string bytesOf(hb_blob_t* blob) {
  unsigned length = 0;
  const char* data = hb_blob_get_data(blob, &length);
  std::string bytes(data, length);
  hb_blob_destroy(blob);
  return bytes;
}
// A face without this table yields an empty string, by which the constructor tells the two kinds
// of font apart.
std::string postScriptTable(hb_face_t* face) {
  return bytesOf(hb_face_reference_table(face, HB_TAG('C', 'F', 'F', ' ')));
}

// Six letters before a font's name say which part of the font it is.
std::string subsetTag(const std::vector<PdfFont::Glyph>& glyphs) {
  // Only the numbers of used glyphs enter, in rising order, so the same set gets the same tag
  // however it was gathered.
  uint64_t hash = 0xCBF29CE484222325;
  for (size_t i = 0; i < glyphs.size(); ++i)
    if (glyphs[i].length) hash = (hash ^ i) * 0x100000001B3;
  std::string tag;
  for (int i = 0; i < 6; ++i, hash /= 26) tag += char('A' + hash % 26);
  return tag + '+';
}

// Spaces, brackets and slashes would end a PDF name early. "My Font (2)" becomes "MyFont2".
std::string asName(std::string_view text) {
  std::string name;
  for (char c : text)
    if (isalnum(uint8_t(c)) || c == '-' || c == '_') name += c;
  return name.empty() ? "Font" : name;
}

}  // namespace

// Each face has a library of its own, made in the constructor, so closing the library is enough;
// closing the face as well would free it twice.
void PdfFont::Close::operator()(FT_FaceRec_* face) const {
  FT_Library library = face->glyph->library;
  FT_Done_FreeType(library);  // with all its faces
}

// In a CID-keyed PostScript font a code on the page means a CID, not a glyph number, so FreeType
// is kept open to translate. For other fonts, or when opening fails, ownNumbers_ stays empty and
// the glyph number is the code. FreeType does not copy the file, whose bytes must outlast the
// face.
PdfFont::PdfFont(const FontFace& face, int number)
    : number(number), face_(face), postScript_(!postScriptTable(face.harfbuzz()).empty()) {
  FT_Library library;
  if (!postScript_ || FT_Init_FreeType(&library)) return;
  FT_Face opened;
  std::string_view file = face.file();
  FT_Bool numbered = false;
  if (!FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(file.data()), FT_Long(file.size()),
                          FT_Long(face.indexInFile()), &opened) &&
      !FT_Get_CID_Is_Internally_CID_Keyed(opened, &numbered) && numbered)
    ownNumbers_.reset(opened);
  else
    FT_Done_FreeType(library);
}

// The reference holds until a later call makes glyphs_ grow.
const PdfFont::Glyph& PdfFont::add(uint32_t index, char32_t character) {
  // Grows by doubling, but not beyond 65536 for that reason alone: glyph 300 makes room for 600,
  // glyph 40000 for 65536.
  if (index >= glyphs_.size())
    glyphs_.resize(std::max<size_t>(index + 1, std::min<size_t>(index * 2, 1 << 16)));
  // Emptied first, because a glyph added again would otherwise append its bytes to the old ones.
  // The character given last counts.
  Glyph& glyph = glyphs_[index] = {};
  FT_UInt code = index;
  if (ownNumbers_) FT_Get_CID_From_Glyph_Index(ownNumbers_.get(), index, &code);
  glyph.code = uint16_t(code);
  glyph.character = character;
  // PDF widths are thousandths of the em: an advance of 1024 at 2048 units is 500.
  glyph.width = face_.advance(index) * 1000.0 / face_.unitsPerEm;
  // High byte first, as Identity-H reads it. Code 0x0128 becomes 01 5C 28, since 28 is an opening
  // bracket; at worst both bytes are escaped and four are needed.
  for (char byte : {char(code >> 8), char(code)}) {
    if (byte == '(' || byte == ')' || byte == '\\') glyph.escaped[glyph.length++] = '\\';
    if (byte == '\r') {  // a reader would take it for a line's end
      glyph.escaped[glyph.length++] = '\\';
      byte = 'r';
    }
    glyph.escaped[glyph.length++] = byte;
  }
  return glyph;
}

// The font file with the used glyphs under their old numbers, and no tables that a page does not need.
std::string PdfFont::subset() const {
  std::unique_ptr<hb_subset_input_t, decltype(&hb_subset_input_destroy)> input(
      hb_subset_input_create_or_fail(), hb_subset_input_destroy);
  if (!input) return {};
  unsigned flags = HB_SUBSET_FLAGS_NO_HINTING | HB_SUBSET_FLAGS_NOTDEF_OUTLINE;
  // A CID-keyed font finds its glyphs through the CIDs it carries, so there the glyphs may be
  // renumbered.
  if (!ownNumbers_) flags |= HB_SUBSET_FLAGS_RETAIN_GIDS;  // The codes on the pages are the old numbers.
  hb_subset_input_set_flags(input.get(), flags);
  hb_set_t* wanted = hb_subset_input_glyph_set(input.get());
  for (size_t i = 0; i < glyphs_.size(); ++i)
    if (glyphs_[i].length) hb_set_add(wanted, hb_codepoint_t(i));
  // Text is already shaped and pages name glyphs by code, so tables for layout and for finding
  // characters have no use here.
  hb_set_t* dropped = hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG);
  for (const char* tag :
       {"GSUB", "GPOS", "GDEF", "BASE", "JSTF", "MATH", "cmap", "name", "OS/2", "post", "kern", "fvar",
        "gvar", "avar", "cvar", "HVAR", "VVAR", "MVAR", "STAT", "vhea", "vmtx", "VORG", "DSIG", "gasp"})
    hb_set_add(dropped, hb_tag_from_string(tag, 4));
  std::unique_ptr<hb_face_t, decltype(&hb_face_destroy)> part(
      hb_subset_or_fail(face_.harfbuzz(), input.get()), hb_face_destroy);
  if (!part) return {};
  // A PostScript font is embedded as its bare table, a TrueType font as a whole file; write()
  // declares them accordingly.
  return postScript_ ? postScriptTable(part.get()) : bytesOf(hb_face_reference_blob(part.get()));
}

// Lets readers copy and search text by giving each code its character in UTF-16. U+1D400 thus
// becomes the pair D835 DC00. Glyphs without a character are left out.
std::string PdfFont::characterMap() const {
  constexpr int kMostInBlock = 100;  // Readers take no longer blocks.
  std::string map =
      "/CIDInit/ProcSet findresource begin 12 dict begin begincmap\n"
      "/CIDSystemInfo<</Registry(Adobe)/Ordering(UCS)/Supplement 0>>def\n"
      "/CMapName/Adobe-Identity-UCS def/CMapType 2 def\n"
      "1 begincodespacerange<0000><FFFF>endcodespacerange\n";
  std::string block;
  int count = 0;
  // A block begins with its number of lines, so these are collected before it is written. 250
  // entries give blocks of 100, 100 and 50, the last from the call after the loop.
  auto endBlock = [&] {
    if (count) map += std::to_string(count) + " beginbfchar\n" + block + "endbfchar\n";
    block.clear();
    count = 0;
  };
  for (auto& glyph : glyphs_) {
    if (!glyph.length || !glyph.character) continue;
    appendHex(block, std::u16string(1, char16_t(glyph.code)));
    std::string character;
    appendCharacter(character, glyph.character);
    appendHex(block, toUtf16(character));
    block += '\n';
    if (++count == kMostInBlock) endBlock();
  }
  endBlock();
  return map + "endcmap CMapName currentdict/CMap defineresource pop end end";
}

bool PdfFont::write(PdfWriter& to) const {
  enum { FixedPitch = 1, Serif = 2, Symbolic = 4, Italic = 64 };
  // Comes before any number is taken, so a failure leaves the PDF untouched.
  std::string file = subset();
  if (file.empty()) return false;
  // Taken ahead because the objects refer to each other.
  int fileNumber = to.newNumber(), descriptor = to.newNumber(), glyphs = to.newNumber(), map = to.newNumber();
  to.writeStream(fileNumber,
                 postScript_ ? "/Subtype/CIDFontType0C" : "/Length1 " + std::to_string(file.size()), file);
  to.writeStream(map, "", characterMap());

  std::string name = "/" + subsetTag(glyphs_) + asName(face_.postScriptName);
  // The fraction is cut off: 1490 of 2048 units become 727.
  auto thousandths = [&](double units) {
    return std::to_string(int(units * 1000 / face_.unitsPerEm));
  };
  int flags = Symbolic | (face_.fixedPitch ? FixedPitch : 0) | (face_.serif ? Serif : 0) |
              (face_.italic ? Italic : 0);
  // StemV, the thickness of upright strokes, stands in no font file: it is estimated from the weight.
  std::string text = "<</Type/FontDescriptor/FontName" + name + "/Flags " + std::to_string(flags) +
                     "/FontBBox[" + thousandths(face_.box.left) + ' ' + thousandths(face_.box.bottom) + ' ' +
                     thousandths(face_.box.right) + ' ' + thousandths(face_.box.top) + "]/ItalicAngle ";
  appendNumber(text, face_.italicAngle);
  text += "/Ascent " + thousandths(face_.ascent) + "/Descent " + thousandths(-face_.descent) + "/CapHeight " +
          thousandths(face_.capitalHeight) + "/StemV " + (face_.weight > 500 ? "140" : "80") +
          (postScript_ ? "/FontFile3 " : "/FontFile2 ") + reference(fileNumber) + ">>";
  to.writeObject(descriptor, text);

  // The widths at the end: a code, then in brackets its width and those of the codes that follow it.
  text = "<</Type/Font/Subtype/" +
         std::string(postScript_ ? "CIDFontType0" : "CIDFontType2/CIDToGIDMap/Identity") + "/BaseFont" +
         name + "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/FontDescriptor " +
         reference(descriptor) + "/W[";
  // The code that would continue the open run, or -1 before the first. Codes 3, 4 and 7 with
  // widths 500, 600 and 250 give 3[500 600]7[250]. An int is needed, so that 65535 is followed by
  // 65536 and not by 0.
  int next = -1;
  for (auto& glyph : glyphs_) {
    if (!glyph.length) continue;
    if (glyph.code != next)
      text += (next < 0 ? "" : "]") + std::to_string(glyph.code) + '[';
    else
      text += ' ';
    appendNumber(text, glyph.width);
    next = glyph.code + 1;
  }
  // With no glyph there is no run to close, hence one bracket less.
  to.writeObject(glyphs, text + (next < 0 ? "]>>" : "]]>>"));
  // Uses the number given to the constructor, so pages can refer to the font before it is written.
  to.writeObject(number, "<</Type/Font/Subtype/Type0/BaseFont" + name +
                             "/Encoding/Identity-H/DescendantFonts[" + reference(glyphs) + "]/ToUnicode " +
                             reference(map) + ">>");
  return true;
}

}  // namespace vr
