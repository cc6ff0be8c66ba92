/*
 * Builds two small reports from bytes written out by hand and checks what they print, so the
 * expected layout does not depend on the makers. spelledOut turns the constants into bytes. A
 * report of version 5 goes into a compound file through writeVersion5, while the older one is
 * written as a plain file. The version 5 report is also cut at many places, and each cut has to
 * end in an error without leaving temporary files.
 */
#include "spelled_out.h"

#include "old_shop.h"
#include "platform/window/script.h"
#include "report/document/report_template.h"
#include "support/damaged_report.h"
#include "support/own_temporary_folder.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Classes and objects are counted from 1 on as they come, and later named by their numbers
// (makers/archive.py).
constexpr char kVersion5[] = R"(
02 05  05 00  00 00                            // archive 0x502, file version 5.0
03 "Old"  00 00  00 00                         // the title; a main report, without a cube
FF FF  00 00  12 00 "RDReportDefinition"       // object 2, of the new class 1
  00 05  00 x6                                 //   begins with the version, like each class's part of an object
  00 05  00 00  00 x16  01 00                  //   no labels: two texts, four lengths, a direction
  00 00                                        //   no printer
  FF FF  00 00  0B 00 "FontManager"            //   object 4
    00 05  00 00  00 x4                        //     no printer and no faces
  00 00                                        //   no measuring context
  FF FF  00 00  0E 00 "RDFieldManager"         //   object 6
    00 05  00 05  02 00  00 x24                //     it belongs to object 2 and has six empty lists of fields
  00 x8                                        //   no selections
  00 05  D0 02 00 00  D0 02 00 00  D0 02 00 00  D0 02 00 00   //   margins of half an inch
  00 x4  00 x4                                 //   no sorts of records and groups
  03 00 00 00                                  //   three pairs of areas
    FF FF  00 00  0E 00 "RDPageAreaPair"
      00 05  02 00  00 05  01 00  00 00        //     of object 2, kind 1
      FF FF  00 00  06 00 "RDArea"             //     the header; the class is 9
        00 05  00 05  00 05  01 00  01 00  00 00      //       options: of kind 1, a header, no section
        01 00  01 00  00 x14  FF FF FF FF             //         shown, also in drill-downs; no colour
        00 05  00 x20                                 //         no formulas
        08 00  00 05  01 00  00 00  00 05  01 00      //       of object 8, kind 1, group 0, a header
        00 x4  00 x4                                  //       no sections
      09 80                                    //     the footer is of class 9 too
        00 05  00 05  00 05  01 00  00 00  00 00
        01 00  01 00  00 x14  FF FF FF FF  00 05  00 x20
        08 00  00 05  01 00  00 00  00 05  00 00  00 x8
      00 05
    FF FF  00 00  10 00 "RDReportAreaPair"
      00 05  02 00  00 05  02 00  00 00
      09 80
        00 05  00 05  00 05  02 00  01 00  00 00
        01 00  01 00  00 x14  FF FF FF FF  00 05  00 x20
        0D 00  00 05  02 00  00 00  00 05  01 00  00 x8
      09 80
        00 05  00 05  00 05  02 00  00 00  00 00
        01 00  01 00  00 x14  FF FF FF FF  00 05  00 x20
        0D 00  00 05  02 00  00 00  00 05  00 00  00 x8
      00 05
    FF FF  00 00  0C 00 "RDDetailArea"
      00 05  02 00  00 05  04 00  00 00
      09 80
        00 05  00 05  00 05  04 00  01 00  00 00
        01 00  01 00  00 x14  FF FF FF FF  00 05  00 x20
        11 00  00 05  04 00  00 00  00 05  01 00
        01 00 00 00                            //       one section
          FF FF  00 00  0F 00 "RDDetailSection"
            00 05  12 00  00 05  04 00  00 00  00 05  01 00  00 05  00 00    // of area 18, and its place
            2C 01 00 00  00 00                                               // 300 high, without a ruler
            00 05  00 05  04 00  01 00  01 00
            01 00  01 00  00 x14  FF FF FF FF  00 05  00 x20
            01 00 00 00                        //         one object
              FF FF  00 00  0C 00 "RDTextObject"
                00 05
                FF FF  00 00  15 00 "RDSectionContainerRef"
                  00 05  14 00  00 x8          //             at the left top of section 20
                00 x8                          //           no guidelines
                B8 0B 00 00  2C 01 00 00       //           3000 wide, 300 high
                00 x16
                FF FF  00 00  14 00 "RDReportObjectFormat"
                  00 05  00 05  01 00  00 x10  00 05  00 x12      // shown
                FF FF  00 00  0F 00 "RDAdornmentType"
                  00 05  00 x18  FF FF FF FF  14 00 00 00  00 x6  00 05  00 x22   // no lines and colours
                00 05  01 00 00 00             //           one paragraph
                  FF FF  00 00  0B 00 "RDParagraph"
                    00 05  16 00  01 00 00 00  //             of text 22, one element
                      FF FF  00 00  0D 00 "RDTextElement"
                        00 05  1E 00           //               of paragraph 30
                        FF FF  00 00  0C 00 "RDFontColour"
                          00 05  01 05  05 "Arial" 00  00 22  00 x4    // ANSI, sans serif of variable pitch
                          C8 00 00 00  0F 00 00 A8  00 x4  90 01 00 00 // 200 high, all of this counts, normal
                          00 x4  00 05  00 00                          // black, without a formula
                        00 05  05 "times"
                    00 x12  00 x4  01 00       //             no indents and tabs, left
                00 x4
            00 05
        00 x4
      09 80
        00 05  00 05  00 05  04 00  00 00  00 00
        01 00  01 00  00 x14  FF FF FF FF  00 05  00 x20
        11 00  00 05  04 00  00 00  00 05  00 00  00 x8
      00 05
  00 00  00 x4  00 x4                          //   no ruler; other lists that are not needed
FF x8  00 00                                   // no date and time of printing
FF FF  00 00  18 00 "RDReportFormulaInterface"
  00 05  02 00  06 00  00 05                   //   of definition 2 and field manager 6
  FF FF  00 00  18 00 "FLFormulaVariableManager"
    00 05  00 x4
00 05  00 x8  01 00 00 00  00 00               // dates, the next stream's number, no subreports
00 00  00 00  00 00                            // no saved data, no OLE objects
)";
// Each record has a tag and a length of two bytes each, lower byte first, and then its data. So 00
// 20 07 00 is the record 0x2000 with 7 bytes, and the length does not count the 4 bytes in front.
// kOlderReport has records of the same kind within its database block.
constexpr char kNoTables[] = R"(
00 20  07 00  00 00  01 00  00 00  41  // version 1.0A
03 20  02 00  00 00                    // no tables
0D 20  02 00  00 00                    // no links
)";

// Lengths are hexadecimal, but the numbers behind x are decimal and include the byte they repeat.
// "Arial" 00 x27 thus fills 5 + 27 = 32 bytes, and with the 11 bytes of the next line the font has
// 43, written 2B 00. Whoever adds bytes must correct the length of the record and of the one
// around it: the database block's 8F 00, which is 143, covers all the records indented below it.
// Counts have to agree too, such as the 3 sections in the header with the three records 02 10. A
// quoted text cannot contain a blank, since spelledOut splits lines there.
constexpr char kOlderReport[] = R"(
00 10  3F 00                                // the report's header
  03 00  00 00  61    03 00  00 00  61      //   the program's version and the file's: 3.0a
  03 00  00 00  00 00  00 00                //   3 sections, no groups, nothing is sorted
  00 00  00 00  00 x4                       //   no lines and boxes
  01 00  01 00  01 00  00 00                //   has saved data, without memos
  03 00  00 00  61                          //   their version
  E7 69 25 00  72 39 00 00                  //   read on 3 February 2001, 14,706 seconds after midnight
  01 00  09 00  02 00 00 00                 //   1 byte before the rows, 9 bytes of values in each of 2 rows
  00 00  00 00  08 00 00 00                 //   no further columns; 8 bytes for the order of the rows
0F 10  01 00  00                            // all records
0F 10  01 00  00                            // all groups
01 10  8F 00                                // the database
  00 20  07 00  00 00  01 00  00 00  41     //   its tables, in version 1.0A
  03 20  02 00  01 00                       //   one table
  06 20  0C 00  "XQBXBSE.DLL" 00            //     its driver, folder, file and alias
  04 20  04 00  "C:\" 00
  05 20  06 00  "T.DBF" 00
  11 20  02 00  "t" 00
  12 20  02 00  00 00
  07 20  02 00  01 00                       //     one column
  08 20  02 00  "N" 00
  09 20  12 00  06 00  08 00  00 x14        //     a number of 8 bytes
  3C 20  12 00  00 x18
  2A 20  02 00  00 00                       //     no parameters and indexes
  0A 20  02 00  00 00
  2F 20  02 00  00 00
  0D 20  02 00  00 00                       //   no links
0B 10  02 00  00 00                         // no formulas
02 10  0E 00  01 00  D0 07  01 00  00 x8    // the page header has one line and is shown
03 10  04 00  02 00  00 00                  //   two texts stand in the line
04 10  02 00  03 00                         //     3 characters
0A 10  2B 00  "Arial" 00 x27                //     their font
  20 00  02 00  00 00  0A 00  00  90 01     //       sans serif, variable pitch, ANSI, 10 points, normal
05 10  04 00  "Old" 00
04 10  02 00  05 00
0A 10  2B 00  "Arial" 00 x27  20 00  02 00  00 00  0A 00  00  90 01
05 10  06 00  "times" 00
02 10  0E 00  01 00  A0 0F  01 00  00 x8    // the details
03 10  04 00  00 00  01 00                  //   one field
06 10  40 00  00 00  D0 07                  //     from the left edge on, 2000 twips wide
  00 x14  01 00  02  00 x2                  //     with a leading zero and two decimal places
  00 x10  00 "." "$" 00 x28
0A 10  2B 00  "Arial" 00 x27  20 00  02 00  00 00  0A 00  00  90 01
07 10  06 00  00 00  00 00  01 00           //     in the saved rows: bit 0, and its value from byte 1 on
08 10  04 00  "t.N" 00
02 10  0E 00  00 00  58 1B  01 00  00 x8    // the page footer
2E 10  15 00                                // 00 | 01 150.0 row 0 | 01 225.0 row 1: numbers are in hundredths
  00 06  00 04 00 98 01 C0 C4 00 FD A2 CC 00 C1 06 68 46 02 FE 01
39 10  0A 00                                // row 1 before row 0: 0000 0001 0000 0000
  00 06  00 00 08 00 30 03 01 FF
)";

// Makes a compound file with the two streams that these tests give a report of version 5. Only the
// contents come from the caller; the database stream is the same each time and whole, so when a
// test cuts the contents, an error is due to them alone. The storage is released on return, which
// ends its exclusive hold on the file before a document opens it.
void writeVersion5(const std::string& path, const std::string& contents) {
  ComPtr<IStorage> storage;
  // STGM_CREATE replaces the file of an earlier call, which lets the test with the cuts use one
  // path throughout.
  REQUIRE(StgCreateDocfile(path, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, storage) == S_OK);
  replaceStream(*storage, "Contents", contents);
  replaceStream(*storage, "Database (TLV)", spelledOut(kNoTables));
  // A failure must stop the test here. Otherwise a file that was never written properly would look
  // like a cut report that is refused as expected.
  REQUIRE(storage->Commit(STGC_DEFAULT) == S_OK);
}

}  // namespace

TEST_CASE("A small report of version 5, byte by byte, prints its text") {
  const TestFolder folder;
  const std::string path = folder / "old.rpt";
  writeVersion5(path, spelledOut(kVersion5));
  OpenReport report(path);
  // The text object holds the only word that prints. "Old" is the title, which no object of the
  // report shows.
  CHECK(printed(report, folder / "old.pdf") == "times\n");
}

TEST_CASE("A report of version 5 that is cut says so, leaves no files, and the next one opens") {
  const TestFolder folder;
  // The report itself stands in the other folder, so whatever turns up in this one was left by
  // opening it.
  const OwnTemporaryFolder temporary;
  const std::string path = folder / "old.rpt", whole = spelledOut(kVersion5);
  // Writes the first size bytes of the contents and returns the code of opening them. The document
  // is released when the lambda returns, so its temporary files have to be gone by the time the
  // caller looks for them.
  const auto open = [&](size_t size) {
    writeVersion5(path, whole.substr(0, size));
    DialogScript::answer("No box has this text", IDOK);  // With a script waiting, no message box waits.
    const Kept<RDReportDocument> report = RDReportDocTemplate::GetInstance().CreateNewDocument();
    const ErrorCode code = report->OpenDocumentFile(path, QMDoc::OpenToRead);
    DialogScript::failures();
    return code;
  };
  // The sizes are 1, 10, 19, 28 and so on. As 9 is odd, the cuts move through all positions
  // relative to numbers of two and four bytes instead of hitting the same one again and again. The
  // full size is left out, because it has to succeed below.
  for (size_t size = 1; size < whole.size(); size += 9) {
    CAPTURE(size);
    // Any error will do here, unlike in the test of cut records, which accepts two codes only.
    CHECK(open(size) != 0);
    CHECK(temporary.isEmpty());
  }
  // The whole report opens after all the failures, so they have left nothing behind that hinders
  // it, and the errors above came from the cuts and not from the bytes themselves.
  CHECK(open(whole.size()) == 0);
  CHECK(temporary.isEmpty());
}

TEST_CASE("A small older report, byte by byte, prints the rows that it was saved with") {
  const TestFolder folder;
  // No storage is needed here, as this form is just one record after another. The test makes no
  // T.DBF either, so the rows have to come from the record 2E 10.
  writeFile(folder / "old.rpt", spelledOut(kOlderReport));
  OpenReport report(folder / "old.rpt");
  // The two texts of the page header stand in one line without a blank between them. The saved
  // rows hold 150.0 and 225.0 in hundredths, which print with two decimal places as 1.50 and 2.25.
  // The record 39 10 puts row 1 before row 0, so 2.25 comes first; a reader that ignored this
  // order would print them the other way round.
  CHECK(printed(report, folder / "old.pdf") == "Oldtimes\n2.25\n1.50\n");
}
