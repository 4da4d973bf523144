/*
 * Checks the binary stream: the bytes it produces for a type and byte order, strings with and
 * without a length, and its behaviour at the end of the data. One position serves reading and
 * writing, so the tests move it back before they read what they wrote. Failures are compared by
 * their message through failureOf, followed by a look at the position and the target, because
 * later reads depend on both.
 */
#include "qBBase/Util/DataStream.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "qBBase/Util/ByteStream.h"
#include "tests/qBBase/StreamFailure.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Util::ByteStream;

TEST(DataStream, StoresEveryTypeInBothByteOrders) {
  // Writes the value, reads it back with the same byte order and returns the raw bytes for
  // comparison.
  const auto store = [](unsigned byteOrder, auto value) {
    ByteStream stream(0);
    stream.SetByteOrder(byteOrder);
    stream << value;
    stream.SetPosition(0);
    decltype(value) back{};
    stream >> back;
    EXPECT_EQ(back, value);
    return stream.GetData();
  };
  EXPECT_EQ(store(0, 0x01020304u), (Bytes{4, 3, 2, 1}));
  EXPECT_EQ(store(1, 0x01020304u), (Bytes{4, 3, 2, 1}));
  EXPECT_EQ(store(2, 0x01020304u), (Bytes{1, 2, 3, 4}));
  // Orders 0 and 1 put the low byte first; 2 and this largest number put the high byte first. -2
  // is FFFE.
  EXPECT_EQ(store(0xFFFFFFFF, short{-2}), (Bytes{0xFF, 0xFE}));
  EXPECT_EQ(store(2, 0x0102030405060708L), (Bytes{1, 2, 3, 4, 5, 6, 7, 8}));
  EXPECT_EQ(store(2, 0x0102030405060708LL), (Bytes{1, 2, 3, 4, 5, 6, 7, 8}));
  EXPECT_EQ(store(0, 1.0f), (Bytes{0, 0, 0x80, 0x3F}));
  EXPECT_EQ(store(2, 1.0f), (Bytes{0x3F, 0x80, 0, 0}));
  EXPECT_EQ(store(2, -2.0), (Bytes{0xC0, 0, 0, 0, 0, 0, 0, 0}));
  EXPECT_EQ(store(2, true), Bytes{1});
  EXPECT_EQ(store(2, 'a'), Bytes{'a'});
  EXPECT_EQ(store(2, String("ab")), (Bytes{0, 0, 0, 2, 'a', 'b'}));
  // A byte other than 1 counts as true as well.
  EXPECT_TRUE(ByteStream(Bytes{0xFF}).GetBool());
}

TEST(DataStream, TextsCarryTheirLengthUnlessToldOtherwise) {
  ByteStream stream(64);
  stream << String("") << String("abc");
  stream.SetStringLengthPrefix(false);
  stream << String("") << String("de");
  // With the prefix, an empty text takes four zero bytes; without it, it leaves no trace.
  EXPECT_EQ(stream.GetData(), (Bytes{0, 0, 0, 0, 3, 0, 0, 0, 'a', 'b', 'c', 'd', 'e'}));

  // The text ends at the zero byte, yet all five announced bytes are consumed: 4 + 5 = 9, so the 7
  // is next.
  ByteStream withNul(Bytes{5, 0, 0, 0, 'a', 'b', 0, 'c', 'd', 7});
  String text;
  withNul >> text;
  EXPECT_EQ(text, "ab");
  EXPECT_EQ(withNul.GetPosition(), 9u);

  ByteStream longest(0);
  longest << 200000u << Bytes(200000, 'x') << 200001u << Bytes(200001, 'x');
  longest.SetPosition(0);
  longest >> text;
  EXPECT_EQ(text.Length(), 200000u);
  EXPECT_EQ(failureOf([&] { longest >> text; }), "Improbable string length 200001");
  // The refused length itself has been read, but none of the characters behind it.
  EXPECT_EQ(longest.GetBytesRemaining(), 200001u) << "behind the length";
}

TEST(DataStream, OnePositionServesReadingAndWriting) {
  ByteStream stream(64);
  EXPECT_TRUE(stream.AtEnd());
  // Moving beyond the end is allowed; the next write fills the gap with zeros.
  stream.SetPosition(3);
  stream << 0x04030201;
  EXPECT_EQ(stream.GetData(), (Bytes{0, 0, 0, 1, 2, 3, 4}));
  // Back to position 3, where the 9 overwrites the 1 without making the stream longer.
  stream.Skip(-4);
  stream << char{9};
  EXPECT_EQ(stream.GetSize(), 7u);
  stream.Skip(-1);
  EXPECT_EQ(stream.GetInt(), 0x04030209);
  EXPECT_TRUE(stream.AtEnd());

  stream.SetByteOrder(2);
  stream.Clear();
  EXPECT_EQ(stream.GetSize() + stream.GetPosition(), 0u);
  // Clear drops data and position but keeps the byte order.
  EXPECT_EQ(stream.GetByteOrder(), 2u);

  // Four more bytes would pass the range of the 32-bit position, so the write must throw and not
  // wrap round.
  stream.SetPosition(std::numeric_limits<unsigned>::max());
  EXPECT_THROW(stream << 1, std::length_error) << "no stream reaches 4 GiB";
}

TEST(DataStream, ReadingPastTheEndTakesNothing) {
  ByteStream stream(Bytes{1, 0, 0, 0});
  stream.SetPosition(3);
  EXPECT_EQ(failureOf([&] { stream.GetShort(); }), "Can't extract 2 bytes at position 3, total size 4");
  EXPECT_EQ(stream.GetPosition(), 3u);
  stream.SetPosition(0xFFFFFFFF);
  EXPECT_EQ(stream.GetBytesRemaining(), 0u);
  EXPECT_EQ(failureOf([&] { stream.GetShort(); }),
            "Can't extract 2 bytes at position 4294967295, total size 4");

  stream.SetPosition(0);
  Bytes bytes(8);
  EXPECT_EQ(failureOf([&] { stream >> bytes; }), "Can't read 8 bytes");
  // A failed read empties its target, so no stale or half-filled bytes are left to use.
  EXPECT_TRUE(bytes.empty());
  uint8_t buffer[8];
  EXPECT_EQ(failureOf([&] { stream.Read(5, buffer); }), "Can't read 5 bytes");
  String text = "old";
  // The length 1 shows that both failed reads left the position at 0. Here the four length bytes
  // are consumed, hence position 4.
  EXPECT_EQ(failureOf([&] { stream >> text; }), "Can't read string of length 1");
  EXPECT_TRUE(text.IsEmpty());
  EXPECT_EQ(stream.GetPosition(), 4u);

  // The vector is empty by now and asks for 0 bytes, which succeeds even at the end; null pointers
  // are fine with a count of 0.
  stream >> bytes;
  stream.Read(0, nullptr);
  stream.Write(0, nullptr);
  EXPECT_EQ(stream.GetSize(), 4u);
}

}  // namespace
