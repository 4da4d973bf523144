#include "DSP/Toolkit/DenseMatrix.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>
#include <vector>

#include "tests/Support/AllocationCounter.h"

namespace {

using DSP::DenseMatrix;
using Svd = DSP::SingularValueDecomposition;
using Rows = std::vector<std::vector<double>>;

DenseMatrix makeMatrix(const Rows& rows) {
  DenseMatrix matrix(std::int64_t(rows.size()), std::int64_t(rows[0].size()));
  for (std::int64_t i = 0; i < matrix.GetRows(); ++i) {
    for (std::int64_t j = 0; j < matrix.GetCols(); ++j) matrix(i, j) = rows[i][j];
  }
  return matrix;
}

DenseMatrix makeVector(const std::vector<double>& values) {
  DenseMatrix vector(std::int64_t(values.size()), 1);
  std::copy(values.begin(), values.end(), vector.GetData());
  return vector;
}

/// The largest deviation of U diag(s) V^T from the matrix, and of U^T U and V^T V from the identity.
double decompositionError(const DenseMatrix& matrix, const Svd& svd) {
  const DenseMatrix &u = svd.GetU(), &v = svd.GetV();
  const auto& s = svd.GetSingularValues();
  double error = 0;
  for (std::int64_t i = 0; i < matrix.GetRows(); ++i) {
    for (std::int64_t j = 0; j < matrix.GetCols(); ++j) {
      double sum = 0;
      for (std::size_t k = 0; k < s.size(); ++k) sum += u(i, k) * s[k] * v(j, k);
      error = std::max(error, std::abs(sum - matrix(i, j)));
    }
  }
  for (const DenseMatrix* q : {&u, &v}) {
    for (std::int64_t a = 0; a < q->GetCols(); ++a) {
      for (std::int64_t b = 0; b < q->GetCols(); ++b) {
        double product = 0;
        for (std::int64_t i = 0; i < q->GetRows(); ++i) product += (*q)(i, a) * (*q)(i, b);
        error = std::max(error, std::abs(product - (a == b)));
      }
    }
  }
  return error;
}

// Solutions and singular values from numpy.linalg.lstsq.
TEST(DenseMatrix, SolvesLeastSquares) {
  struct Case {
    const char* name;
    Rows matrix;
    std::vector<double> rightHandSide;
    std::int64_t rank;
    std::vector<double> solution;
    double largestSingularValue;
  };
  const Case cases[] = {
      {"tall",
       {{1, 2}, {3, 4}, {5, 6}, {7, 9}},
       {1, -1, 2, 4},
       2,
       {0.16949152542372722, 0.20338983050847573},
       14.857076037853467},
      {"wide",
       {{2, -1, 0, 3}, {1, 4, -2, 1}},
       {3, -5},
       2,
       {0.22475570032573267, -1.1824104234527686, 0.4755700325732898, 0.45602605863192175},
       4.703520556521218},
      {"square", {{4, -2, 1}, {3, 6, -4}, {2, 1, 8}}, {12, -25, 32}, 3, {1, -2, 4}, 9.385549506960281},
      {"tall, dependent columns",
       {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}, {10, 11, 12}},
       {1, 0, 2, -1},
       2,
       {-0.7277777777777771, -0.044444444444443176, 0.638888888888887},
       25.46240743603639},
      {"wide, dependent rows",
       {{1, 2, 3, 4}, {2, 4, 6, 8}, {1, 0, 1, 0}},
       {1, 1, 1},
       2,
       {0.5636363636363642, -0.12727272727272748, 0.4363636363636369, -0.25454545454545496},
       12.269416474076381},
      {"square, rank 1",
       {{1, 2, 3}, {2, 4, 6}, {3, 6, 9}},
       {1, 2, 4},
       1,
       {0.08673469387755102, 0.17346938775510207, 0.26020408163265313},
       14},
      {"tall, equal columns", {{1, 1}, {1, 1}, {1, 1}}, {1, 1, 1}, 1, {0.5, 0.5}, std::sqrt(6)},
      {"tiny elements",
       {{1e-9, 2e-9}, {3e-9, 5e-9}, {1e-9, -1e-9}},
       {1, 2, 3},
       2,
       {2108108108.108108, -824324324.3243243},
       6.25362247548798e-09},
      {"zeros", {{0, 0}, {0, 0}, {0, 0}}, {1, 2, 3}, 0, {0, 0}, 0}};
  Svd reused(makeMatrix({{1}}), Svd::kFullU);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const DenseMatrix matrix = makeMatrix(c.matrix);
    for (const std::uint32_t options : {Svd::kThinU | Svd::kThinV, Svd::kFullU | Svd::kFullV}) {
      const Svd svd(matrix, options);
      const auto& values = svd.GetSingularValues();
      EXPECT_EQ(svd.Rank(), c.rank);
      EXPECT_TRUE(std::is_sorted(values.rbegin(), values.rend()));
      EXPECT_NEAR(values[0], c.largestSingularValue, 1e-14 * c.largestSingularValue);
      EXPECT_LT(decompositionError(matrix, svd), 1e-13);
      reused.Compute(matrix, options);
      EXPECT_LT(decompositionError(matrix, reused), 1e-13);
      const DenseMatrix solution = svd.Solve(makeVector(c.rightHandSide));
      ASSERT_EQ(solution.GetRows(), std::int64_t(c.solution.size()));
      for (std::size_t i = 0; i < c.solution.size(); ++i) {
        EXPECT_NEAR(solution(i, 0), c.solution[i], 1e-13 * std::max(1.0, std::abs(c.solution[i])));
      }
    }
  }
}

// The shape of a filter fit: many equations, few unknowns. Solution from numpy.linalg.lstsq.
TEST(DenseMatrix, SolvesManyEquations) {
  DenseMatrix matrix(200, 5), rightHandSide(200, 1);
  for (int i = 0; i < 200; ++i) {
    for (int k = 0; k < 5; ++k) matrix(i, k) = std::cos(0.37 * (i + 1) * (k + 1));
    rightHandSide(i, 0) = std::sin(0.21 * i) + 0.01 * i;
  }
  const DenseMatrix solution = Svd(matrix, Svd::kThinU | Svd::kThinV).Solve(rightHandSide);
  const double expected[] = {-0.044236416124012745, -0.011990251429477263, 0.004436821031013064,
                             0.007865980364278295, 0.0014646958156778974};
  for (int k = 0; k < 5; ++k) EXPECT_NEAR(solution(k, 0), expected[k], 1e-14);
}

TEST(DenseMatrix, SignsAndOrderOfTheFactors) {
  const Svd svd(makeMatrix({{-2, 0}, {0, 3}}), Svd::kFullU | Svd::kFullV);
  EXPECT_EQ(svd.GetSingularValues(), (std::vector<double>{3, 2}));
  const double u[] = {0, 1, -1, 0}, v[] = {0, 1, 1, 0};
  EXPECT_TRUE(std::equal(u, u + 4, svd.GetU().GetData()));
  EXPECT_TRUE(std::equal(v, v + 4, svd.GetV().GetData()));
}

TEST(DenseMatrix, QRWithPivotingRebuildsTheMatrix) {
  const DenseMatrix matrix = makeMatrix({{1, 2, 3}, {4, 5, -6}, {7, 8, 9}, {-1, 0, 2}});
  DSP::PivotedHouseholderQR qr(4, 3);
  qr.Compute(matrix);
  EXPECT_EQ(qr.GetNonzeroPivots(), 3);
  DenseMatrix q = qr.GetFactor();
  DSP::HouseholderSequenceToMatrix(q, qr.GetCoefficients(), q);
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 3; ++j) {
      double element = 0;
      for (int k = 0; k <= j; ++k) element += q(i, k) * qr.GetFactor()(k, j);
      EXPECT_NEAR(element, matrix(i, qr.GetPermutation()[j]), 1e-14);
    }
  }
  EXPECT_GE(std::abs(qr.GetFactor()(0, 0)), std::abs(qr.GetFactor()(1, 1)));
}

TEST(DenseMatrix, NaNEndsTheIteration) {
  const Svd svd(makeMatrix({{1, 2}, {std::nan(""), 4}}), Svd::kFullU | Svd::kFullV);
  EXPECT_EQ(svd.GetSingularValues().size(), 2u);
}

TEST(DenseMatrix, ReusesItsMemory) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP();
  const DenseMatrix matrix = makeMatrix({{1, 2}, {3, 4}, {5, 7}}),
                    other = makeMatrix({{3, 2}, {0, 4}, {5, 1}});
  Svd svd(matrix, Svd::kThinU | Svd::kThinV);
  AllocationCounter counter;
  svd.Compute(other, Svd::kThinU | Svd::kThinV);
  EXPECT_EQ(counter.Count(), 0u);
}

TEST(DenseMatrix, ImpossibleSizesAreOutOfMemory) {
  constexpr std::int64_t kHuge = std::numeric_limits<std::int64_t>::max();
  DenseMatrix matrix(2, 3);
  EXPECT_THROW(matrix.Resize(kHuge, 2), std::bad_alloc);
  EXPECT_THROW(matrix.Resize(std::int64_t(1) << 31, std::int64_t(1) << 30), std::bad_alloc);
  EXPECT_EQ(matrix.GetSize(), 6);
}

}  // namespace
