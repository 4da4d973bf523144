#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

/// Dense linear algebra in double precision, as much of it as least-squares problems need. Nothing is shared
/// between objects: each serves one thread at a time. Only allocation can fail (`std::bad_alloc`).
namespace DSP {

/// A matrix stored column after column; a vector is a matrix of one column.
class DenseMatrix {
 public:
  DenseMatrix() = default;
  /// The elements are 0.
  DenseMatrix(std::int64_t rows, std::int64_t cols);
  DenseMatrix(const DenseMatrix& other);
  DenseMatrix(DenseMatrix&& other) noexcept;
  DenseMatrix& operator=(const DenseMatrix& other);
  DenseMatrix& operator=(DenseMatrix&& other) noexcept;

  /// Leaves the elements undefined. Memory is allocated only if their number changes.
  void Resize(std::int64_t rows, std::int64_t cols);
  void SetZero();
  /// Ones on the diagonal, also of a matrix that is not square.
  void SetIdentity();

  std::int64_t GetRows() const { return m_rows; }
  std::int64_t GetCols() const { return m_cols; }
  std::int64_t GetSize() const { return m_rows * m_cols; }
  double* GetData() { return m_data.get(); }
  const double* GetData() const { return m_data.get(); }
  double* GetColumn(std::int64_t col) { return m_data.get() + col * m_rows; }
  const double* GetColumn(std::int64_t col) const { return m_data.get() + col * m_rows; }
  double& operator()(std::int64_t row, std::int64_t col) { return m_data[row + col * m_rows]; }
  double operator()(std::int64_t row, std::int64_t col) const { return m_data[row + col * m_rows]; }

 private:
  std::unique_ptr<double[]> m_data;
  std::int64_t m_rows = 0;
  std::int64_t m_cols = 0;
};

/// Part of a matrix that someone else owns; its columns lie `stride` elements apart.
struct MatrixBlock {
  double* data;
  std::int64_t rows;
  std::int64_t cols;
  std::int64_t stride;
};

/// Turns a pair of rows or columns x and y into c x + s y and -s x + c y.
struct PlaneRotation {
  double c = 1;
  double s = 0;

  PlaneRotation Transposed() const { return {c, -s}; }
  bool IsIdentity() const { return c == 1 && s == 0; }
};
PlaneRotation operator*(const PlaneRotation& a, const PlaneRotation& b);

/// y += alpha A x for an A of `rows` x `cols` whose columns lie `stride` apart; x takes every `xStep`-th
/// element.
void MatrixVectorProduct(std::int64_t rows, std::int64_t cols, const double* a, std::int64_t stride,
                         const double* x, std::int64_t xStep, double* y, double alpha);
/// y += alpha A^T x for an A of `inputs` rows and `outputs` columns.
void MatrixTransposeVectorProduct(std::int64_t outputs, std::int64_t inputs, const double* a,
                                  std::int64_t stride, const double* x, std::int64_t xStep, double* y,
                                  std::int64_t yStep, double alpha);

/// The reflection I - tau v v^T, v = (1, essential), that turns a vector into (beta, 0, 0 ...).
struct Householder {
  double tau;
  double beta;
};
/// `vector` has `count` elements, at least one; its tail is replaced by the essential part.
Householder MakeHouseholder(double* vector, std::int64_t count);
/// `workspace` takes one element for each column of the block.
void ApplyHouseholderOnTheLeft(const MatrixBlock& block, const double* essential, double tau,
                               double* workspace);
/// The product of the reflections that `packed` holds below its diagonal, as a square matrix. `destination`
/// may be `packed` itself.
void HouseholderSequenceToMatrix(const DenseMatrix& packed, const std::vector<double>& coefficients,
                                 DenseMatrix& destination);

/// Rotations that make the 2 x 2 block of `work` at the rows and columns p and q diagonal: the first is
/// applied to its rows, the transpose of the second to its columns.
std::pair<PlaneRotation, PlaneRotation> Real2x2JacobiSVD(const DenseMatrix& work, std::int64_t p,
                                                         std::int64_t q);

/// Factors a matrix into Q R P^T: the pivoting takes the longest remaining column first.
class PivotedHouseholderQR {
 public:
  PivotedHouseholderQR() = default;
  PivotedHouseholderQR(std::int64_t rows, std::int64_t cols);

  void Compute(const DenseMatrix& matrix);

  /// R on and above the diagonal, the essential parts of the reflections below it.
  const DenseMatrix& GetFactor() const { return m_factor; }
  const std::vector<double>& GetCoefficients() const { return m_coefficients; }
  /// Column i of Q R is column GetPermutation()[i] of the matrix.
  const std::vector<std::int32_t>& GetPermutation() const { return m_permutation; }
  std::int64_t GetNonzeroPivots() const { return m_nonzeroPivots; }
  bool IsInitialised() const { return m_initialised; }

  /// `matrix` becomes Q times itself.
  void ApplyQ(DenseMatrix& matrix);

 private:
  void resize(std::int64_t rows, std::int64_t cols);
  std::int64_t findPivot(std::int64_t first);
  void clearFrom(std::int64_t step);
  void eliminate(std::int64_t step, std::int64_t pivot);
  void composePermutation();

  DenseMatrix m_factor;
  std::vector<double> m_coefficients;
  std::vector<std::int32_t> m_permutation;
  std::vector<std::int64_t> m_transpositions;
  std::vector<double> m_workspace;
  std::vector<double> m_squaredNorms;
  bool m_initialised = false;
  std::int64_t m_nonzeroPivots = 0;
};

/// Decomposes a matrix into U diag(singular values) V^T by Jacobi rotations. Matrices that are not square are
/// first reduced to a triangle, so that the rotations never touch the long side.
class SingularValueDecomposition {
 public:
  /// What to compute besides the singular values: square matrices or as many columns as there are singular
  /// values.
  enum Options : std::uint32_t { kFullU = 4, kThinU = 8, kFullV = 16, kThinV = 32 };

  SingularValueDecomposition(const DenseMatrix& matrix, std::uint32_t options);

  /// Keeps its memory when size and options are those of the last matrix.
  void Compute(const DenseMatrix& matrix, std::uint32_t options);
  void Allocate(std::int64_t rows, std::int64_t cols, std::uint32_t options);

  const DenseMatrix& GetU() const { return m_u; }
  const DenseMatrix& GetV() const { return m_v; }
  /// Largest first, none negative.
  const std::vector<double>& GetSingularValues() const { return m_singularValues; }
  std::int64_t GetNonzeroCount() const { return m_nonzeroCount; }

  /// How many singular values are more than rounding errors.
  std::int64_t Rank() const;
  /// The vector x that brings `matrix` x closest to the vector `rightHandSide`, the shortest one if there are
  /// several. Needs U and V.
  DenseMatrix Solve(const DenseMatrix& rightHandSide) const;

 private:
  void reduceToTriangle(const DenseMatrix& matrix, double scale);
  bool sweep();
  void makePositive();
  void sortDescending();

  DenseMatrix m_u;
  DenseMatrix m_v;
  std::vector<double> m_singularValues;
  DenseMatrix m_work;
  bool m_initialised = false;
  bool m_allocated = false;
  bool m_computeU = false;
  bool m_computeV = false;
  std::uint32_t m_options = 0;
  std::int64_t m_nonzeroCount = 0;
  std::int64_t m_rows = -1;
  std::int64_t m_cols = -1;
  std::int64_t m_diagSize = 0;
  /// Works on the scaled matrix, or on its transpose if that is the taller one.
  PivotedHouseholderQR m_preconditioner;
  DenseMatrix m_scaled;
};

}  // namespace DSP
