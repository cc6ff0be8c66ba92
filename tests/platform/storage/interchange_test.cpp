// Files that we write are read by other programs, and theirs by us.
#include "contents.h"
#include "support/folder.h"

using namespace vr;

namespace {

std::string large(char c, size_t size = 100000) {
  return std::string(size, c);
}

// The root is transacted, so the elements reach the file only with the commit at the end.
void writeExample(const std::string& path) {
  ComPtr<IStorage> root = createFile(path, kEdit | STGM_CREATE);
  put(*root, "Contents", "definition");
  // 4095 and 4096 lie on both sides of the size at which a stream moves from small pieces to whole
  // sectors.
  put(*root, "\005SummaryInformation", large('s', 4095));
  put(*root, "Limit", large('l', 4096));
  put(*root, "Large", large('L'));
  put(*root, "Empty", "");
  put(*root, "Ελληνικά κείμενα", "Greek");
  ComPtr<IStorage> sub = folder(*root, "Subdocument 1");
  put(*sub, "Contents", "inner");
  put(*folder(*sub, "Βαθιά"), "Παραγγελίες", "deep");
  // folder creates Many in the first round and opens it in the others. The handle is gone at the
  // end of each statement, which lets the next round open it again. Forty siblings also give the
  // tree check in the olefile test something to weigh.
  for (int i = 0; i < 40; ++i) put(*folder(*root, "Many"), "Stream " + std::to_string(i), std::to_string(i));
  expect(root->SetClass("0BAC5E22-44C9-11D1-ABEC-00A0C9274B91"));
  expect(root->Commit());
}

}  // namespace

TEST_CASE("gsf lists and reads what we wrote") {
  TestFolder files;
  writeExample(files / "a.rpt");
  std::string list = outputOf({"gsf", "list", files / "a.rpt"});
  // Each text may stand anywhere in the list, so the order in which gsf prints does not matter.
  for (const char* line : {"10 Contents", "4095 \005SummaryInformation", "4096 Limit", "100000 Large",
                           "Subdocument 1/Contents", "Subdocument 1/Βαθιά/Παραγγελίες", "Many/Stream 39"}) {
    CAPTURE(list);
    CHECK(list.find(line) != list.npos);
  }
  CHECK(outputOf({"gsf", "cat", files / "a.rpt", "Large"}) == large('L'));
  CHECK(outputOf({"gsf", "cat", files / "a.rpt", "Ελληνικά κείμενα"}) == "Greek");
}

TEST_CASE("olefile finds every element, as do programs that search the trees") {
  TestFolder files;
  writeExample(files / "a.rpt");
  // Siblings must be ordered by the length of the name first and by its capitals second, so Limit
  // comes before Contents. Colour 1 is black and 0 is red: a red node may not have a red parent,
  // and both sides of a node must hold equally many black ones. Each storage starts a tree of its
  // own. The streams in Many are checked by the script and not printed.
  writeFile(files / "read.py", R"(
import olefile, sys
ole = olefile.OleFileIO(sys.argv[1], raise_defects=olefile.DEFECT_UNSURE)
assert not ole.parsing_issues, ole.parsing_issues

def black_nodes(sid, low, high, above):  # on the way down; all ways must have as many
    if sid == olefile.NOSTREAM: return 0
    entry = ole.direntries[sid] or ole._load_direntry(sid)
    key = (len(entry.name), entry.name.upper())
    assert low < key < high, entry.name
    assert above or entry.color, 'a red node below a red one'
    left = black_nodes(entry.sid_left, low, key, entry.color)
    assert left == black_nodes(entry.sid_right, key, high, entry.color), entry.name
    if entry.entry_type == olefile.STGTY_STORAGE: black_nodes(entry.sid_child, (0,), (99,), 1)
    return left + entry.color

black_nodes(ole.root.sid_child, (0,), (99,), 1)
for path in ole.listdir():
    data = ole.openstream(path).read()
    if path[0] != 'Many': print('/'.join(path).replace('\5', '5'), len(data), data[:10].decode())
    else: assert path[1] == 'Stream ' + data.decode()
print(ole.root.clsid)
)");
  CHECK(outputOf({"/usr/bin/python3", files / "read.py", files / "a.rpt"}) ==
        "5SummaryInformation 4095 ssssssssss\n"
        "Contents 10 definition\n"
        "Empty 0 \n"
        "Large 100000 LLLLLLLLLL\n"
        "Limit 4096 llllllllll\n"
        "Subdocument 1/Contents 5 inner\n"
        "Subdocument 1/Βαθιά/Παραγγελίες 4 deep\n"
        "Ελληνικά κείμενα 5 Greek\n"
        "0BAC5E22-44C9-11D1-ABEC-00A0C9274B91\n");
}

TEST_CASE("we read what gsf wrote") {
  TestFolder files;
  std::string in = files / "in";
  writeFile(files / "small", "small text");
  writeFile(files / "limit", large('l', 4096));
  writeFile(files / "large", large('g'));
  writeFile(files / "Όνομα", "Greek");
  outputOf({"mkdir", "-p", in + "/Sub/Deeper"});
  for (const char* name : {"/", "/Sub/", "/Sub/Deeper/"})
    outputOf({"cp", files / "small", files / "limit", files / "large", files / "Όνομα", in + name});
  // The folder itself becomes a storage, so the text begins with its name.
  outputOf({"gsf", "createole", files / "a.ole", in});
  std::string all = "large=100000*g limit=4096*l small=small text Όνομα=Greek";
  // Shorter names come first: Sub has 3 letters, the four files have 5 each and Deeper has 6, so
  // Sub leads its level and Deeper ends its own.
  CHECK(contentsOf(files / "a.ole") == "in{Sub{" + all + " Deeper{" + all + "}} " + all + "}");
}
