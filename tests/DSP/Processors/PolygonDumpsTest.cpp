#include "DSP/Processors/PolygonDumps.h"

#include <gtest/gtest.h>

#include "qBBase/Util/String.h"
#include "tests/Support/PrintString.h"

namespace {

const EdgeLoop kTriangle = {{0, 0}, {1, 0}, {0, 1.5}, {0, 0}};

PolygonBag bagWithHole() {
  PolygonBag bag;
  const EdgeLoop hole = {{0.125, 0.25}, {0.5, 0.25}, {0.125, 0.25}};
  bag.AddPolygon(kTriangle.begin(), kTriangle.end(), kTriangle.rend(), kTriangle.rend());
  bag.AddInnerLoop(0, hole.begin(), hole.end(), hole.rend(), hole.rend());
  return bag;
}

/// For a user who writes 1,5.
class PolygonDumps : public testing::Test {
 protected:
  PolygonDumps() { String::SetDecimalSeparator(','); }
  ~PolygonDumps() override { String::SetDecimalSeparator(m_separator); }

 private:
  const char m_separator = String::DecimalSeparator();
};

TEST_F(PolygonDumps, WriteSourceThatRepeatsAnOperation) {
  EXPECT_EQ(
      bagWithHole().WriteReproduction({{}, {{0.1, 1e20}}}, PolygonBag::Subtraction),
      "PolygonBag bag, result;\n"
      "vector<vector<FloatPoint> > drawnVertices;\n"
      "const PolygonBag::SetOp currentOp=PolygonBag::Subtraction;\n"
      "{\n"
      "// add outer loop\n"
      "vector<FloatPoint> outerloop;\n"
      "outerloop.push_back(FloatPoint(0,0));\n"
      "outerloop.push_back(FloatPoint(1,0));\n"
      "outerloop.push_back(FloatPoint(0,1.5));\n"
      "outerloop.push_back(FloatPoint(0,0));\n"
      "int poly= bag.AddPolygon(outerloop.begin(), outerloop.end(), outerloop.rend(), outerloop.rend());\n"
      "{\n"
      "// add inner loop\n"
      "vector<FloatPoint> innerloop;\n"
      "innerloop.push_back(FloatPoint(0.125,0.25));\n"
      "innerloop.push_back(FloatPoint(0.5,0.25));\n"
      "innerloop.push_back(FloatPoint(0.125,0.25));\n"
      "bag.AddInnerLoop(poly, innerloop.begin(), innerloop.end(), innerloop.rend(), innerloop.rend());\n"
      "}\n"
      "}\n"
      "// add drawn vertices\n"
      "drawnVertices.push_back(vector<FloatPoint>());\n"
      "drawnVertices.back().push_back(FloatPoint(0.100000000000000006,1e+20));\n"
      "bag.SimplifyAndApplyOperation(drawnVertices, currentOp, result);\n");
  EXPECT_EQ(PolygonBag().WriteReproduction({}, 7),
            "PolygonBag bag, result;\n"
            "vector<vector<FloatPoint> > drawnVertices;\n"
            "const PolygonBag::SetOp currentOp=UNKNOWN_OPERATION;\n"
            "bag.SimplifyAndApplyOperation(drawnVertices, currentOp, result);\n");
}

TEST_F(PolygonDumps, PrintCommandsForADrawingView) {
  const PolygonBag bag = bagWithHole();
  const std::vector<EdgeLoop> drawn = {kTriangle};
  testing::internal::CaptureStdout();
  PrintDrawingTest({drawn, bag}, true, 2);
  EXPECT_EQ(
      testing::internal::GetCapturedStdout(),
      "    [self setLassoMode];\n"
      "    [self drawView:drawView startedPathAtPoint:NSMakePoint(0.000000000000000000, "
      "0.000000000000000000)];\n"
      "    [self drawView:drawView addedPoint:NSMakePoint(1.000000000000000000, 0.000000000000000000)];\n"
      "    [self drawView:drawView endedPathAtPoint:NSMakePoint(0.000000000000000000, "
      "1.500000000000000000)];\n"
      "    [self setXorMode];\n"
      "    [self drawView:drawView startedPathAtPoint:NSMakePoint(0.125000000000000000, "
      "0.250000000000000000)];\n"
      "    [self drawView:drawView endedPathAtPoint:NSMakePoint(0.500000000000000000, "
      "0.250000000000000000)];\n"
      "    [[modeMatrix cellWithTag:3] performClick:nil];\n"
      "    [self drawView:drawView startedPathAtPoint:NSMakePoint(0.000000000000000000, "
      "0.000000000000000000)];\n"
      "    [self drawView:drawView addedPoint:NSMakePoint(1.000000000000000000, 0.000000000000000000)];\n"
      "    [self drawView:drawView endedPathAtPoint:NSMakePoint(0.000000000000000000, "
      "1.500000000000000000)];\n");
}

TEST_F(PolygonDumps, PrintCoordinates) {
  testing::internal::CaptureStdout();
  PrintOutlineAsDrawing(kTriangle, false);
  PrintOutlineAsDrawing({{7, 8}}, false);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "0.000000000000000000\t0.000000000000000000\n"
            "1.000000000000000000\t0.000000000000000000\n"
            "0.000000000000000000\t1.500000000000000000\n"
            "0.000000000000000000\t0.000000000000000000\n"
            "7.000000000000000000\t8.000000000000000000\n");
}

}  // namespace
