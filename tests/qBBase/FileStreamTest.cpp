#include "qBBase/Util/FileStream.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <string>

#include "qBBase/Util/ByteStream.h"
#include "tests/qBBase/StreamFailure.h"

namespace {

using testing::HasSubstr;
using testing::StartsWith;
using Util::File;
using Util::FileStream;

class FileStreamTest : public testing::Test {
 protected:
  FileStreamTest() { ::close(::mkstemp(m_path.data())); }
  ~FileStreamTest() override { std::remove(m_path.c_str()); }

  std::string m_path = testing::TempDir() + "FileStreamXXXXXX";
};

void writeSome(Util::DataStream& stream) {
  stream << true << -5 << 2.5f << String("caf\xC3\xA9") << std::vector<uint8_t>{1, 2};
  stream.SetByteOrder(2);
  stream.SetStringLengthPrefix(false);
  stream << 77LL << 0.1 << String("bare");
  stream.SetPosition(1);
  stream << 6u;
}

TEST_F(FileStreamTest, HoldsTheSameBytesAsAByteStream) {
  Util::ByteStream bytes(0);
  writeSome(bytes);
  FileStream file(m_path.c_str(), File::kWrite);
  writeSome(file);
  file.Close();

  FileStream reader(m_path.c_str(), File::kRead);
  std::vector<uint8_t> stored(reader.GetSize());
  reader >> stored;
  EXPECT_EQ(stored, bytes.GetData());
}

TEST_F(FileStreamTest, ReadsAndWritesInTurn) {
  FileStream file(m_path.c_str(), File::kRead | File::kWrite);
  file << 1 << 2 << 3;
  file.SetPosition(0);
  EXPECT_EQ(file.GetInt(), 1);
  file << 20;
  EXPECT_EQ(file.GetInt(), 3);
  EXPECT_FALSE(file.AtEnd()) << "no read has run into the end yet";
  file.Skip(-8);
  EXPECT_EQ(file.GetInt(), 20);
  EXPECT_EQ(file.GetPosition(), 8u);
}

TEST_F(FileStreamTest, FailuresNameWhatWasAskedAndWhatTheFileSaid) {
  FileStream file(m_path.c_str(), File::kRead | File::kWrite);
  file << short{1};
  file.SetPosition(0);
  EXPECT_THAT(failureOf([&] { file.GetInt(); }), StartsWith("Can't extract 1: Base:\n"));
  EXPECT_TRUE(file.AtEnd());
  EXPECT_THAT(failureOf([&] { file.GetChar(); }), StartsWith("Can't extract 0: Base:\n"));
  file.SetPosition(0);
  file << 50u;
  file.SetPosition(0);
  String text = "old";
  EXPECT_THAT(failureOf([&] { file >> text; }), StartsWith("Can't extract string: "));
  EXPECT_EQ(text, "old");

  file.Close();
  EXPECT_THAT(failureOf([&] { file << 'x'; }), StartsWith("Can't insert x: "));
  EXPECT_THAT(failureOf([&] { file << true; }), StartsWith("Can't insert 1: "));
  file.SetStringLengthPrefix(false);
  EXPECT_THAT(failureOf([&] { file << String("100%1"); }), StartsWith("Can't insert 100%1: Base:\n"));
  std::vector<uint8_t> bytes(3);
  EXPECT_THAT(failureOf([&] { file >> bytes; }), StartsWith("Can't extract 3 bytes: "));
  EXPECT_THAT(failureOf([&] { file << bytes; }), StartsWith("Can't insert 3 bytes: "));
  EXPECT_THAT(failureOf([&] { file.Read(3, bytes.data()); }), StartsWith("Can't read 3 bytes: "));
  EXPECT_THAT(failureOf([&] { file.Write(3, bytes.data()); }), StartsWith("Can't write 3 bytes: "));
  EXPECT_THAT(failureOf([&] { file.SetPosition(7); }), StartsWith("Can't seek to 7: "));
  EXPECT_THAT(failureOf([] { FileStream("/nowhere/at/all", File::kRead); }),
              testing::AllOf(StartsWith("Can't open file: "), HasSubstr("/nowhere/at/all: Open error")));
}

}  // namespace
