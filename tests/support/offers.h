// A letter that a word processor wrote once, as RTF and as HTML.
#pragma once
#include "support/folder.h"

inline std::string offersFile(const std::string& kind) {  // "rtf" or "html"
  return sourceFolder() + "/tests/fuzz/" + kind + ".seeds/offers." + kind;
}

// What pandoc reads from both, with the marks of the lists as they print.
inline constexpr std::string_view kOffersWords =
    "Spring offers Dear customers, our new prices are valid from Monday; the old ones end. "
    "Καλημέρα κόσμε, ευχαριστούμε πολύ Zażółć gęślą jaźń, źdźbło 中文報表 價格表 和 中国客户 "
    "• Apples – fresh • Pears „sweet” 1. Order 2. Pay 3. Receive Fruits and their prices: "
    "Item Price Gruszka 12 € Μήλο 7 € Best regards";
