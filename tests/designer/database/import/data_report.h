// A hand-written DataReport over a shop's database: customers by country with their orders, and a logo.
#pragma once
#include "support/sample_database.h"

namespace vr {

// Countries alternate and orders are not sorted by customer, so the right groups don't come from
// the order of the rows. Ana has 80 + 95 = 175 and Cleo 70, which makes 245 for ES; Bo has 5 and
// Dag 15, which makes 20 for SE; the whole is 265.
inline constexpr char kDataReportShop[] = R"(
  CREATE TABLE customers(id int, name varchar(20), country varchar(10));
  INSERT INTO customers VALUES (1, 'Ana', 'ES'), (2, 'Bo', 'SE'), (3, 'Cleo', 'ES'), (4, 'Dag', 'SE');
  CREATE TABLE orders(id int, customer int, total int);
  INSERT INTO orders VALUES (7, 3, 70), (8, 1, 80), (9, 1, 95), (10, 2, 5), (11, 4, 15);)";

// The order of the members counts: report is built from folder, and the constructor's body needs
// shop for the connection in environment().
struct DataReportFolder {
  SampleDatabase shop;
  TestFolder folder;
  std::string report = folder / "Sales.dsr";

  // The letter case of the file names differs on purpose from the references: the report names
  // Sales.dsx and the companion names Shop. The import has to find both files all the same.
  explicit DataReportFolder(BackEnd backEnd = BackEnd::Sqlite) : shop(backEnd, kDataReportShop) {
    writeFile(folder / "SHOP.DSR", environment());
    writeFile(folder / "sales.dsx", companion());
    writeFile(report, design());
  }

  // Customers is grouped by country, and Orders hangs below it where customer equals id. Tests
  // replace exact pieces of this text at their first occurrence, so its spacing and the order of
  // its entries matter to them.
  std::string environment() const {
    return R"(VERSION 5.00
Begin {3D2A6C10-51B7-4E6F-9A58-07C1E2B4D963} Shop
   NumConnections  =   1
   BeginProperty Connection1
      ConnectionName  =   "Archive"
      ConnectionSource=   "Data Source=)" +
           shop.server() + ";User ID=" + kPostgresUser + ";Password=" + kPostgresPassword + R"("
   EndProperty
   NumRecordsets   =   2
   BeginProperty Recordset1
      CommandName     =   "Customers"
      CommandText     =   "customers"
      CommandType     =   2
      ActiveCommandName=   "Archive"
      Grouping        =   -1  'True
      GroupingName    =   "Customers_Grouping"
      NumFields       =   3
      BeginProperty Field1
         Name            =   "id"
      EndProperty
      BeginProperty Field2
         Name            =   "name"
      EndProperty
      BeginProperty Field3
         Name            =   "country"
      EndProperty
      NumGroups       =   1
      BeginProperty Grouping1
         Name            =   "country"
      EndProperty
   EndProperty
   BeginProperty Recordset2
      CommandName     =   "Orders"
      CommandText     =   "SELECT id, customer, total FROM orders ORDER BY id"
      CommandType     =   1
      ActiveCommandName=   "Archive"
      ParentCommandName=   "Customers"
      NumFields       =   3
      BeginProperty Field1
         Name            =   "id"
      EndProperty
      BeginProperty Field2
         Name            =   "customer"
      EndProperty
      BeginProperty Field3
         Name            =   "total"
      EndProperty
      RelationCount   =   1
      BeginProperty Relation1
         ParentField     =   "id"
         ChildField      =   "customer"
      EndProperty
   EndProperty
End
Attribute VB_Name = "Shop"
)";
  }

  // The name of the data environment, and at 20 a picture of one red point.
  static std::string companion() {
    // The length is given because the bytes contain zeros, at which a plain literal would end. The
    // 58 bytes are the 0x3A that the picture states as its own size.
    const std::string picture(
        "BM\x3A\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\1\0\0\0\1\0\0\0\1\0\x18\0\0\0\0\0\4\0\0\0"
        "\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\xFF\0",
        58);
    // The name stands at offset 0: eight bytes, one byte for the length, then four letters.
    std::string bytes = std::string(8, '\0') + "\4Shop";
    // The report refers to the picture with the hexadecimal offset 0020, which is 32.
    bytes.resize(32);
    // The length follows 24 bytes, in four bytes with the lowest first. As 58 fits into one, the
    // other three are zero.
    return bytes + std::string(24, '\0') + char(picture.size()) + std::string(3, '\0') + picture;
  }

  // Each line in values must end with a line break, since design() puts EndProperty right behind
  // them.
  struct Control {
    int type;
    std::string name, values;
  };
  struct Section {
    int code;
    std::string name;
    std::vector<Control> controls;
  };

  // Headers run from the outer group to the inner one and footers back again. Tests pick sections
  // by their position here, so a new one in between would shift what they change.
  static std::vector<Section> sections() {
    const auto shows = [](const std::string& member, const std::string& field) {
      return "DataMember = \"" + member + "\"\nDataField = \"" + field + "\"\n";
    };
    return {{1,
             "Title",
             {{3, "Heading", "Object.Caption = \"Sales  of 2026\"\n"},
              {7, "Logo", "Picture = \"Sales.dsx\":0020\n"}}},
            {3, "CountryHeader", {{4, "Country", shows("Customers_Grouping", "country")}}},
            {3, "CustomerHeader", {{4, "Customer", shows("Customers", "name")}}},
            {4, "Lines", {{4, "Total", shows("Orders", "total")}}},
            {5, "CustomerFooter", {{13, "CustomerSum", shows("Orders", "total") + "FunctionType = 0\n"}}},
            {5, "CountryFooter", {{13, "CountrySum", shows("Orders", "total") + "FunctionType = 0\n"}}},
            {8, "End", {{13, "AllSum", shows("Orders", "total") + "FunctionType = 0\n"}}}};
  }

  // Numbers sections and controls from 0 and writes the matching counts, so a test can pass any
  // list of sections.
  static std::string design(const std::vector<Section>& all = sections()) {
    std::string text =
        "VERSION 5.00\nBegin {78E93846-85FD-11D0-8487-00A0C90DC8A9} Sales\n"
        "Bindings = \"C:\\Work\\Sales.dsx\":0000\nLeftMargin = 720\nTopMargin = 1440\n"
        "DataMember = \"Customers_Grouping\"\nNumSections = " +
        std::to_string(all.size()) + '\n';
    for (size_t i = 0; i < all.size(); ++i) {
      const Section& section = all[i];
      const std::string number = std::to_string(i);
      text += "SectionCode" + number + " = " + std::to_string(section.code) + "\nBeginProperty Section" +
              number + "\nName = \"" + section.name +
              "\"\nObject.Height = 360\nNumControls = " + std::to_string(section.controls.size()) + '\n';
      for (size_t n = 0; n < section.controls.size(); ++n) {
        const Control& control = section.controls[n];
        // Controls stand side by side: the third starts at 2 * 3000 = 6000, which leaves 120
        // between neighbours of width 2880. The control's own values come last because the last
        // value of a key counts, so a test can override the width or height given here.
        text += "ItemType" + std::to_string(n) + " = " + std::to_string(control.type) +
                "\nBeginProperty Item" + std::to_string(n) + "\nName = \"" + control.name +
                "\"\nObject.Left = " + std::to_string(n * 3000) +
                "\nObject.Width = 2880\nObject.Height = 300\n" + control.values + "EndProperty\n";
      }
      text += "EndProperty\n";
    }
    return text + "End\n";
  }
};

}  // namespace vr
