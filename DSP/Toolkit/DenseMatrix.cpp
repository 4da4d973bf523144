#include "DSP/Toolkit/DenseMatrix.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>
#include <numeric>

namespace DSP {
namespace {

constexpr double kEpsilon = std::numeric_limits<double>::epsilon();

std::int64_t checkedSize(std::int64_t rows, std::int64_t cols) {
  constexpr std::int64_t kLimit = std::int64_t(1) << 61;
  if (rows < 0 || cols < 0 || (cols != 0 && rows > (kLimit - 1) / cols)) throw std::bad_alloc();
  return rows * cols;
}

/// Four partial sums, so that the additions need not wait for each other.
double dot(std::int64_t count, const double* a, const double* b) {
  double sums[4] = {};
  std::int64_t i = 0;
  for (; i + 4 <= count; i += 4) {
    for (int lane = 0; lane < 4; ++lane) sums[lane] += a[i + lane] * b[i + lane];
  }
  for (; i < count; ++i) sums[0] += a[i] * b[i];
  return (sums[0] + sums[1]) + (sums[2] + sums[3]);
}

void addScaled(std::int64_t count, double factor, const double* src, double* dst) {
  for (std::int64_t i = 0; i < count; ++i) dst[i] += factor * src[i];
}

void rotate(const PlaneRotation& rotation, double& x, double& y) {
  const double oldX = x;
  x = rotation.c * oldX + rotation.s * y;
  y = rotation.c * y - rotation.s * oldX;
}

void rotateRows(DenseMatrix& matrix, const PlaneRotation& rotation, std::int64_t p, std::int64_t q) {
  if (rotation.IsIdentity()) return;
  for (std::int64_t j = 0; j < matrix.GetCols(); ++j) rotate(rotation, matrix(p, j), matrix(q, j));
}

void rotateColumns(DenseMatrix& matrix, const PlaneRotation& rotation, std::int64_t p, std::int64_t q) {
  if (rotation.IsIdentity()) return;
  for (std::int64_t i = 0; i < matrix.GetRows(); ++i) rotate(rotation, matrix(i, p), matrix(i, q));
}

void swapColumns(DenseMatrix& matrix, std::int64_t a, std::int64_t b) {
  std::swap_ranges(matrix.GetColumn(a), matrix.GetColumn(a) + matrix.GetRows(), matrix.GetColumn(b));
}

/// The rotation that makes the symmetric matrix ((x, y), (y, z)) diagonal.
PlaneRotation makeJacobi(double x, double y, double z) {
  if (y == 0) return {};
  const double tau = (x - z) / (2 * std::abs(y)), w = std::sqrt(tau * tau + 1);
  const double t = tau > 0 ? 1 / (tau + w) : 1 / (tau - w), n = 1 / std::sqrt(t * t + 1);
  return {n, std::copysign(1.0, -t) * std::copysign(1.0, y) * std::abs(t) * n};
}

/// The rotation that makes the 2 x 2 matrix m symmetric.
PlaneRotation makeSymmetrising(const double (&m)[2][2]) {
  const double t = m[0][0] + m[1][1], d = m[1][0] - m[0][1];
  if (t == 0) return {0, d > 0 ? 1.0 : -1.0};
  const double h = std::hypot(t, d);
  return {std::abs(t) / h, std::copysign(1.0, t) * d / h};
}

}  // namespace

DenseMatrix::DenseMatrix(std::int64_t rows, std::int64_t cols) {
  Resize(rows, cols);
  SetZero();
}

DenseMatrix::DenseMatrix(const DenseMatrix& other) {
  *this = other;
}

DenseMatrix::DenseMatrix(DenseMatrix&& other) noexcept {
  *this = std::move(other);
}

DenseMatrix& DenseMatrix::operator=(const DenseMatrix& other) {
  if (this == &other) return *this;
  Resize(other.m_rows, other.m_cols);
  std::copy_n(other.GetData(), GetSize(), GetData());
  return *this;
}

DenseMatrix& DenseMatrix::operator=(DenseMatrix&& other) noexcept {
  m_data.swap(other.m_data);
  std::swap(m_rows, other.m_rows);
  std::swap(m_cols, other.m_cols);
  return *this;
}

void DenseMatrix::Resize(std::int64_t rows, std::int64_t cols) {
  const std::int64_t size = checkedSize(rows, cols);
  if (size != GetSize()) m_data.reset(size == 0 ? nullptr : new double[size]);
  m_rows = rows;
  m_cols = cols;
}

void DenseMatrix::SetZero() {
  std::fill_n(GetData(), GetSize(), 0.0);
}

void DenseMatrix::SetIdentity() {
  SetZero();
  for (std::int64_t i = 0; i < std::min(m_rows, m_cols); ++i) (*this)(i, i) = 1;
}

PlaneRotation operator*(const PlaneRotation& a, const PlaneRotation& b) {
  return {a.c * b.c - a.s * b.s, a.c * b.s + a.s * b.c};
}

void MatrixVectorProduct(std::int64_t rows, std::int64_t cols, const double* a, std::int64_t stride,
                         const double* x, std::int64_t xStep, double* y, double alpha) {
  for (std::int64_t j = 0; j < cols; ++j) addScaled(rows, alpha * x[j * xStep], a + j * stride, y);
}

void MatrixTransposeVectorProduct(std::int64_t outputs, std::int64_t inputs, const double* a,
                                  std::int64_t stride, const double* x, std::int64_t xStep, double* y,
                                  std::int64_t yStep, double alpha) {
  for (std::int64_t j = 0; j < outputs; ++j) {
    const double* column = a + j * stride;
    double product = 0;
    if (xStep == 1) {
      product = dot(inputs, column, x);
    } else {
      for (std::int64_t i = 0; i < inputs; ++i) product += column[i] * x[i * xStep];
    }
    y[j * yStep] += alpha * product;
  }
}

Householder MakeHouseholder(double* vector, std::int64_t count) {
  const double first = vector[0];
  double* tail = vector + 1;
  const double tailSquared = dot(count - 1, tail, tail);
  if (tailSquared == 0) {
    std::fill_n(tail, count - 1, 0.0);
    return {0, first};
  }
  const double length = std::sqrt(first * first + tailSquared), beta = first >= 0 ? -length : length;
  for (std::int64_t i = 0; i < count - 1; ++i) tail[i] /= first - beta;
  return {(beta - first) / beta, beta};
}

void ApplyHouseholderOnTheLeft(const MatrixBlock& block, const double* essential, double tau,
                               double* workspace) {
  const auto& [data, rows, cols, stride] = block;
  if (rows == 1) {
    for (std::int64_t j = 0; j < cols; ++j) data[j * stride] *= 1 - tau;
    return;
  }
  std::fill_n(workspace, cols, 0.0);
  MatrixTransposeVectorProduct(cols, rows - 1, data + 1, stride, essential, 1, workspace, 1, 1);
  for (std::int64_t j = 0; j < cols; ++j) {
    double* column = data + j * stride;
    const double factor = tau * (workspace[j] + column[0]);
    column[0] -= factor;
    addScaled(rows - 1, -factor, essential, column + 1);
  }
}

void HouseholderSequenceToMatrix(const DenseMatrix& packed, const std::vector<double>& coefficients,
                                 DenseMatrix& destination) {
  if (&packed == &destination)
    return HouseholderSequenceToMatrix(DenseMatrix(packed), coefficients, destination);
  const std::int64_t rows = packed.GetRows();
  destination.Resize(rows, rows);
  destination.SetIdentity();
  std::vector<double> workspace(rows);
  for (std::int64_t k = std::int64_t(coefficients.size()); k-- > 0;) {
    ApplyHouseholderOnTheLeft({&destination(k, k), rows - k, rows - k, rows}, packed.GetColumn(k) + k + 1,
                              coefficients[k], workspace.data());
  }
}

std::pair<PlaneRotation, PlaneRotation> Real2x2JacobiSVD(const DenseMatrix& work, std::int64_t p,
                                                         std::int64_t q) {
  double m[2][2] = {{work(p, p), work(p, q)}, {work(q, p), work(q, q)}};
  const PlaneRotation symmetrising = makeSymmetrising(m);
  if (!symmetrising.IsIdentity()) {
    rotate(symmetrising, m[0][0], m[1][0]);
    rotate(symmetrising, m[0][1], m[1][1]);
  }
  const PlaneRotation right = makeJacobi(m[0][0], m[0][1], m[1][1]);
  return {symmetrising * right.Transposed(), right};
}

PivotedHouseholderQR::PivotedHouseholderQR(std::int64_t rows, std::int64_t cols) {
  resize(rows, cols);
}

void PivotedHouseholderQR::resize(std::int64_t rows, std::int64_t cols) {
  m_factor.Resize(rows, cols);
  m_coefficients.resize(std::min(rows, cols));
  m_permutation.resize(cols);
  m_transpositions.resize(cols);
  m_workspace.resize(cols);
  m_squaredNorms.resize(cols);
}

void PivotedHouseholderQR::Compute(const DenseMatrix& matrix) {
  const std::int64_t rows = matrix.GetRows(), cols = matrix.GetCols(), size = std::min(rows, cols);
  resize(rows, cols);
  m_factor = matrix;
  double largestNorm = 0;
  for (std::int64_t j = 0; j < cols; ++j) {
    m_squaredNorms[j] = dot(rows, m_factor.GetColumn(j), m_factor.GetColumn(j));
    largestNorm = std::max(largestNorm, m_squaredNorms[j]);
  }
  const double normFloor = largestNorm * kEpsilon * kEpsilon / double(rows);

  m_nonzeroPivots = size;
  for (std::int64_t k = 0; k < size; ++k) {
    const std::int64_t pivot = findPivot(k);
    if (m_squaredNorms[pivot] < normFloor * double(rows - k)) {
      m_nonzeroPivots = k;
      clearFrom(k);
      break;
    }
    eliminate(k, pivot);
  }
  composePermutation();
  m_initialised = true;
}

/// The running norms lose precision as they shrink, so that of the winner is computed anew.
std::int64_t PivotedHouseholderQR::findPivot(std::int64_t first) {
  const auto longest = std::max_element(m_squaredNorms.begin() + first, m_squaredNorms.end());
  const std::int64_t pivot = longest - m_squaredNorms.begin();
  const double* column = m_factor.GetColumn(pivot) + first;
  *longest = dot(m_factor.GetRows() - first, column, column);
  return pivot;
}

/// What is left of the matrix counts as 0, and so do the reflections from here on.
void PivotedHouseholderQR::clearFrom(std::int64_t step) {
  std::fill(m_coefficients.begin() + step, m_coefficients.end(), 0.0);
  for (std::int64_t j = step; j < std::min(m_factor.GetRows(), m_factor.GetCols()); ++j) {
    std::fill(m_factor.GetColumn(j) + j + 1, m_factor.GetColumn(j) + m_factor.GetRows(), 0.0);
  }
}

void PivotedHouseholderQR::eliminate(std::int64_t step, std::int64_t pivot) {
  const std::int64_t rows = m_factor.GetRows(), cols = m_factor.GetCols();
  m_transpositions[step] = pivot;
  if (pivot != step) {
    swapColumns(m_factor, step, pivot);
    std::swap(m_squaredNorms[step], m_squaredNorms[pivot]);
  }
  double* diagonal = &m_factor(step, step);
  const auto [tau, beta] = MakeHouseholder(diagonal, rows - step);
  *diagonal = beta;
  m_coefficients[step] = tau;
  ApplyHouseholderOnTheLeft({diagonal + rows, rows - step, cols - step - 1, rows}, diagonal + 1, tau,
                            m_workspace.data() + step + 1);
  for (std::int64_t j = step + 1; j < cols; ++j) m_squaredNorms[j] -= m_factor(step, j) * m_factor(step, j);
}

void PivotedHouseholderQR::composePermutation() {
  std::iota(m_permutation.begin(), m_permutation.end(), 0);
  for (std::int64_t k = 0; k < m_nonzeroPivots; ++k)
    std::swap(m_permutation[k], m_permutation[m_transpositions[k]]);
}

void PivotedHouseholderQR::ApplyQ(DenseMatrix& matrix) {
  const std::int64_t rows = matrix.GetRows(), cols = matrix.GetCols();
  m_workspace.resize(std::max<std::size_t>(m_workspace.size(), cols));
  for (std::int64_t k = std::int64_t(m_coefficients.size()); k-- > 0;) {
    ApplyHouseholderOnTheLeft({matrix.GetData() + k, rows - k, cols, rows}, m_factor.GetColumn(k) + k + 1,
                              m_coefficients[k], m_workspace.data());
  }
}

SingularValueDecomposition::SingularValueDecomposition(const DenseMatrix& matrix, std::uint32_t options) {
  Compute(matrix, options);
}

void SingularValueDecomposition::Allocate(std::int64_t rows, std::int64_t cols, std::uint32_t options) {
  if (m_allocated && rows == m_rows && cols == m_cols && options == m_options) return;
  m_allocated = m_initialised = false;
  m_rows = rows;
  m_cols = cols;
  m_options = options;
  m_computeU = options & (kFullU | kThinU);
  m_computeV = options & (kFullV | kThinV);
  m_diagSize = std::min(rows, cols);
  m_singularValues.resize(m_diagSize);
  m_u.Resize(rows, options & kFullU ? rows : (options & kThinU ? m_diagSize : 0));
  m_v.Resize(cols, options & kFullV ? cols : (options & kThinV ? m_diagSize : 0));
  m_work.Resize(m_diagSize, m_diagSize);
  if (rows != cols) m_preconditioner = PivotedHouseholderQR(std::max(rows, cols), m_diagSize);
  m_allocated = true;
}

void SingularValueDecomposition::Compute(const DenseMatrix& matrix, std::uint32_t options) {
  Allocate(matrix.GetRows(), matrix.GetCols(), options);
  double scale = 0;
  for (std::int64_t i = 0; i < matrix.GetSize(); ++i) scale = std::max(scale, std::abs(matrix.GetData()[i]));
  if (scale == 0) scale = 1;

  reduceToTriangle(matrix, scale);
  while (sweep()) {
  }
  makePositive();
  sortDescending();
  for (double& value : m_singularValues) value *= scale;
  m_initialised = true;
}

/// Fills the work matrix, and U and V with what leads from there to the matrix.
void SingularValueDecomposition::reduceToTriangle(const DenseMatrix& matrix, double scale) {
  const bool isWide = m_cols > m_rows;
  if (isWide) {
    m_scaled.Resize(m_cols, m_rows);
    for (std::int64_t i = 0; i < m_rows; ++i) {
      for (std::int64_t j = 0; j < m_cols; ++j) m_scaled(j, i) = matrix(i, j) / scale;
    }
  } else {
    m_scaled = matrix;
    for (std::int64_t i = 0; i < m_scaled.GetSize(); ++i) m_scaled.GetData()[i] /= scale;
  }
  if (m_computeU) m_u.SetIdentity();
  if (m_computeV) m_v.SetIdentity();
  if (m_rows == m_cols) {
    m_work = m_scaled;
    return;
  }

  m_preconditioner.Compute(m_scaled);
  const DenseMatrix& factor = m_preconditioner.GetFactor();
  for (std::int64_t i = 0; i < m_diagSize; ++i) {
    for (std::int64_t j = 0; j < m_diagSize; ++j) {
      (isWide ? m_work(j, i) : m_work(i, j)) = i <= j ? factor(i, j) : 0.0;
    }
  }
  if (isWide ? m_computeV : m_computeU) m_preconditioner.ApplyQ(isWide ? m_v : m_u);
  if (isWide ? m_computeU : m_computeV) {
    DenseMatrix& permuted = isWide ? m_u : m_v;
    permuted.SetZero();
    for (std::int64_t i = 0; i < m_diagSize; ++i) permuted(m_preconditioner.GetPermutation()[i], i) = 1;
  }
}

/// One round over all pairs of rows and columns; true if it had anything to do. NaN never has, which ends the
/// rounds.
bool SingularValueDecomposition::sweep() {
  constexpr double kSmallest = std::numeric_limits<double>::denorm_min();
  DenseMatrix& w = m_work;
  bool changed = false;
  for (std::int64_t p = 1; p < m_diagSize; ++p) {
    for (std::int64_t q = 0; q < p; ++q) {
      const double largest = std::max(std::abs(w(p, p)), std::abs(w(q, q)));
      const double threshold = std::max(2 * kEpsilon * largest, 2 * kSmallest);
      if (!(std::abs(w(p, q)) > threshold || std::abs(w(q, p)) > threshold)) continue;
      changed = true;
      const auto [left, right] = Real2x2JacobiSVD(w, p, q);
      rotateRows(w, left, p, q);
      if (m_computeU) rotateColumns(m_u, left, p, q);
      rotateColumns(w, right.Transposed(), p, q);
      if (m_computeV) rotateColumns(m_v, right.Transposed(), p, q);
    }
  }
  return changed;
}

void SingularValueDecomposition::makePositive() {
  for (std::int64_t i = 0; i < m_diagSize; ++i) {
    const double value = m_work(i, i);
    m_singularValues[i] = std::abs(value);
    if (!m_computeU || !(value < 0)) continue;
    for (std::int64_t row = 0; row < m_rows; ++row) m_u(row, i) = -m_u(row, i);
  }
}

void SingularValueDecomposition::sortDescending() {
  m_nonzeroCount = m_diagSize;
  for (std::int64_t i = 0; i < m_diagSize; ++i) {
    const auto largest = std::max_element(m_singularValues.begin() + i, m_singularValues.end());
    if (*largest == 0) {
      m_nonzeroCount = i;
      return;
    }
    const std::int64_t from = largest - m_singularValues.begin();
    if (from == i) continue;
    std::swap(m_singularValues[i], *largest);
    if (m_computeU) swapColumns(m_u, i, from);
    if (m_computeV) swapColumns(m_v, i, from);
  }
}

std::int64_t SingularValueDecomposition::Rank() const {
  if (!m_initialised || m_singularValues.empty()) return 0;
  const double floor = m_singularValues[0] * kEpsilon * double(std::max<std::int64_t>(1, m_diagSize));
  std::int64_t rank = m_nonzeroCount;
  while (rank > 0 && m_singularValues[rank - 1] < floor) --rank;
  return rank;
}

DenseMatrix SingularValueDecomposition::Solve(const DenseMatrix& rightHandSide) const {
  DenseMatrix solution(m_cols, 1), coordinates(m_diagSize, 1);
  const std::int64_t rank = Rank();
  MatrixTransposeVectorProduct(rank, m_rows, m_u.GetData(), m_rows, rightHandSide.GetData(), 1,
                               coordinates.GetData(), 1, 1);
  for (std::int64_t i = 0; i < rank; ++i) coordinates(i, 0) *= 1 / m_singularValues[i];
  MatrixVectorProduct(m_cols, rank, m_v.GetData(), m_cols, coordinates.GetData(), 1, solution.GetData(), 1);
  return solution;
}

}  // namespace DSP
