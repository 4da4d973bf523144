#include "DSP/Processors/PolygonDumps.h"

#include <charconv>
#include <cstdio>
#include <iterator>
#include <string>

#include "qBBase/Util/String.h"

namespace {

/// With '.' as the decimal point, whatever the user's, for the text is to be compiled or read by programs.
std::string numberText(double value, std::chars_format format) {
  char text[400];
  return {text, std::to_chars(text, std::end(text), value, format, 18).ptr};
}

const char* operationName(std::uint32_t operation) {
  switch (operation) {
    case PolygonBag::Intersection:
      return "PolygonBag::Intersection";
    case PolygonBag::Union:
      return "PolygonBag::Union";
    case PolygonBag::Subtraction:
      return "PolygonBag::Subtraction";
    case PolygonBag::ExclusiveOr:
      return "PolygonBag::ExclusiveOr";
    default:
      return "UNKNOWN_OPERATION";
  }
}

/// One line for each point, which appends it to `list`.
void writePoints(std::string& source, const char* list, const EdgeLoop& points) {
  for (const FloatPoint& point : points) {
    source += list;
    source += ".push_back(FloatPoint(" + numberText(point.x, std::chars_format::general) + "," +
              numberText(point.y, std::chars_format::general) + "));\n";
  }
}

void printCoordinates(const FloatPoint& point) {
  std::printf("%s\t%s\n", numberText(point.x, std::chars_format::fixed).c_str(),
              numberText(point.y, std::chars_format::fixed).c_str());
}

void printCommand(const char* command, const FloatPoint& point) {
  std::printf("    [self drawView:drawView %s:NSMakePoint(%s, %s)];\n", command,
              numberText(point.x, std::chars_format::fixed).c_str(),
              numberText(point.y, std::chars_format::fixed).c_str());
}

}  // namespace

String PolygonBag::WriteReproduction(const std::vector<EdgeLoop>& drawnVertices,
                                     std::uint32_t operation) const {
  std::string source =
      "PolygonBag bag, result;\n"
      "vector<vector<FloatPoint> > drawnVertices;\n"
      "const PolygonBag::SetOp currentOp=";
  source += operationName(operation);
  source += ";\n";
  for (const Polygon& polygon : polygons) {
    source +=
        "{\n"
        "// add outer loop\n"
        "vector<FloatPoint> outerloop;\n";
    writePoints(source, "outerloop", loops[polygon.outerLoop]);
    if (!polygon.innerLoops.empty()) source += "int poly= ";
    source += "bag.AddPolygon(outerloop.begin(), outerloop.end(), outerloop.rend(), outerloop.rend());\n";
    for (const std::int32_t hole : polygon.innerLoops) {
      source +=
          "{\n"
          "// add inner loop\n"
          "vector<FloatPoint> innerloop;\n";
      writePoints(source, "innerloop", loops[hole]);
      source +=
          "bag.AddInnerLoop(poly, innerloop.begin(), innerloop.end(), innerloop.rend(), innerloop.rend());\n"
          "}\n";
    }
    source += "}\n";
  }
  for (const EdgeLoop& outline : drawnVertices) {
    if (outline.empty()) continue;
    source +=
        "// add drawn vertices\n"
        "drawnVertices.push_back(vector<FloatPoint>());\n";
    writePoints(source, "drawnVertices.back()", outline);
  }
  source += "bag.SimplifyAndApplyOperation(drawnVertices, currentOp, result);\n";
  return String(std::move(source));
}

void PrintDrawingTest(const OperandLoops& loops, bool asCommands, unsigned modeIndex) {
  const char* mode = "    [self setLassoMode];";
  for (const EdgeLoop& loop : loops.bag.loops) {
    std::puts(mode);
    mode = "    [self setXorMode];";
    PrintOutlineAsDrawing(loop, asCommands);
  }
  std::printf("    [[modeMatrix cellWithTag:%u] performClick:nil];\n", modeIndex + 1);
  for (const EdgeLoop& outline : loops.drawnLoops) PrintOutlineAsDrawing(outline, asCommands);
}

void PrintOutlineAsDrawing(const EdgeLoop& points, bool asCommands) {
  if (points.empty()) return;
  const std::size_t last = points.size() - 1;
  if (!asCommands) {
    for (std::size_t i = 0; i < last; ++i) printCoordinates(points[i]);
    printCoordinates(points[0]);
    return;
  }
  for (std::size_t i = 0; i < last; ++i) {
    printCommand(i == 0          ? "startedPathAtPoint"
                 : i + 1 == last ? "endedPathAtPoint"
                                 : "addedPoint",
                 points[i]);
  }
}
