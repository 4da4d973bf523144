#include "Canvas/UI/Fonts/CombiningMarks.h"

#include <string_view>

namespace UI {

namespace {

struct MarkedLetters {
  uint16_t mark;
  std::u16string_view letters;
  /// Each in the place of its letter.
  std::u16string_view marked;
};

constexpr MarkedLetters kMarkedLetters[] = {
    {0x0300, u"AEIOUaeiouÜüNnĒēŌōWwÂâĂăÊêÔôƠơƯưYy", u"ÀÈÌÒÙàèìòùǛǜǸǹḔḕṐṑẀẁẦầẰằỀềỒồỜờỪừỲỳ"},
    {0x0301,
     u"AEIOUYaeiouyCcLlNnRrSsZzÜüGgÅåÆæØøÇçĒē"
     u"ÏïKkMmÕõŌōPpŨũWwÂâĂăÊêÔôƠơƯư",
     u"ÁÉÍÓÚÝáéíóúýĆćĹĺŃńŔŕŚśŹźǗǘǴǵǺǻǼǽǾǿḈḉḖḗ"
     u"ḮḯḰḱḾḿṌṍṒṓṔṕṸṹẂẃẤấẮắẾếỐốỚớỨứ"},
    {0x0302, u"AEIOUaeiouCcGgHhJjSsWwYyZzẠạẸẹỌọ", u"ÂÊÎÔÛâêîôûĈĉĜĝĤĥĴĵŜŝŴŵŶŷẐẑẬậỆệỘộ"},
    {0x0303, u"ANOanoIiUuVvÂâĂăEeÊêÔôƠơƯưYy", u"ÃÑÕãñõĨĩŨũṼṽẪẫẴẵẼẽỄễỖỗỠỡỮữỸỹ"},
    {0x0304, u"AaEeIiOoUuÜüÄäȦȧÆæǪǫÖöÕõȮȯYyGgḶḷṚṛ", u"ĀāĒēĪīŌōŪūǕǖǞǟǠǡǢǣǬǭȪȫȬȭȰȱȲȳḠḡḸḹṜṝ"},
    {0x0306, u"AaEeGgIiOoUuȨȩẠạ", u"ĂăĔĕĞğĬĭŎŏŬŭḜḝẶặ"},
    {0x0307,
     u"CcEeGgIZzAaOoBbDdFfHhMmNnPpRrSsŚśŠšṢṣT"
     u"tWwXxYyſ",
     u"ĊċĖėĠġİŻżȦȧȮȯḂḃḊḋḞḟḢḣṀṁṄṅṖṗṘṙṠṡṤṥṦṧṨṩṪ"
     u"ṫẆẇẊẋẎẏẛ"},
    {0x0308, u"AEIOUaeiouyYHhÕõŪūWwXxt", u"ÄËÏÖÜäëïöüÿŸḦḧṎṏṺṻẄẅẌẍẗ"},
    {0x0309, u"AaÂâĂăEeÊêIiOoÔôƠơUuƯưYy", u"ẢảẨẩẲẳẺẻỂểỈỉỎỏỔổỞởỦủỬửỶỷ"},
    {0x030A, u"AaUuwy", u"ÅåŮůẘẙ"},
    {0x030B, u"OoUu", u"ŐőŰű"},
    {0x030C, u"CcDdEeLlNnRrSsTtZzAaIiOoUuÜüGgKkƷʒjHh", u"ČčĎďĚěĽľŇňŘřŠšŤťŽžǍǎǏǐǑǒǓǔǙǚǦǧǨǩǮǯǰȞȟ"},
    {0x030F, u"AaEeIiOoRrUu", u"ȀȁȄȅȈȉȌȍȐȑȔȕ"},
    {0x0311, u"AaEeIiOoRrUu", u"ȂȃȆȇȊȋȎȏȒȓȖȗ"},
    {0x031B, u"OoUu", u"ƠơƯư"},
    {0x0323,
     u"BbDdHhKkLlMmNnRrSsTtVvWwZzAaEeIiOoƠơUu"
     u"ƯưYy",
     u"ḄḅḌḍḤḥḲḳḶḷṂṃṆṇṚṛṢṣṬṭṾṿẈẉẒẓẠạẸẹỊịỌọỢợỤụ"
     u"ỰựỴỵ"},
    {0x0324, u"Uu", u"Ṳṳ"},
    {0x0325, u"Aa", u"Ḁḁ"},
    {0x0326, u"SsTt", u"ȘșȚț"},
    {0x0327, u"CcGgKkLlNnRrSsTtEeDdHh", u"ÇçĢģĶķĻļŅņŖŗŞşŢţȨȩḐḑḨḩ"},
    {0x0328, u"AaEeIiUuOo", u"ĄąĘęĮįŲųǪǫ"},
    {0x032D, u"DdEeLlNnTtUu", u"ḒḓḘḙḼḽṊṋṰṱṶṷ"},
    {0x032E, u"Hh", u"Ḫḫ"},
    {0x0330, u"EeIiUu", u"ḚḛḬḭṴṵ"},
    {0x0331, u"BbDdKkLlNnRrTtZzh", u"ḆḇḎḏḴḵḺḻṈṉṞṟṮṯẔẕẖ"},
};

}  // namespace

uint16_t combineWithMark(uint16_t letter, uint16_t mark) {
  for (const MarkedLetters& row : kMarkedLetters) {
    if (row.mark != mark) continue;
    const size_t place = row.letters.find(static_cast<char16_t>(letter));
    return place == row.letters.npos ? 0 : row.marked[place];
  }
  return 0;
}

}  // namespace UI
