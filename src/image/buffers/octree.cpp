/*
 * Builds a palette from a tree in which a node with pixels is a leaf and a node without is a
 * branch. A new colour goes down until it meets its own leaf or a free place, and splits a leaf of
 * another colour on the way. Once there are too many leaves, the branches with the fewest pixels
 * are folded into leaves; this happens once more before the colours are gathered.
 */
#include "image/buffers/octree.h"

#include <algorithm>
#include <utility>

static constexpr int kDepth = 8; // bits of a channel

size_t LPaletteOctree::Node::CountLeaves() const
{
    size_t count = IsLeaf();
    for (const auto& child : children)
        count += child ? child->CountLeaves() : 0;
    return count;
}

// Becomes a leaf with the mean colour of the children.
void LPaletteOctree::Node::Merge()
{
    std::array<int, 3> sums = {};
    int child_count = 0;
    for (auto& child : children) {
        if (!child)
            continue;
        // Comes first, so that the child's colour is already the mean of its own children. Each
        // child then counts once, however many pixels it has.
        child->Merge();
        pixel_count += child->pixel_count;
        for (int channel = 0; channel < 3; ++channel)
            sums[channel] += child->color[channel];
        ++child_count;
        child = nullptr;
    }
    // A leaf has no children and keeps its colour.
    for (int channel = 0; child_count > 0 && channel < 3; ++channel)
        color[channel] = sums[channel] / child_count;
}

void LPaletteOctree::Node::AppendLeaves(std::vector<LPaletteColor>& colors) const
{
    if (IsLeaf())
        colors.push_back(color);
    for (const auto& child : children) {
        if (child)
            child->AppendLeaves(colors);
    }
}

std::unique_ptr<LPaletteOctree::Node>& LPaletteOctree::ChildFor(Node& node, LPaletteColor color, int depth)
{
    // Depth 0 looks at bit 7: red 255, green 128 and blue 0 give 4 + 2 + 0, the child 6.
    const int bit = kDepth - 1 - depth;
    const auto [blue, green, red] = color;
    return node.children[(red >> bit & 1) << 2 | (green >> bit & 1) << 1 | (blue >> bit & 1)];
}

// True when there is a new leaf.
bool LPaletteOctree::Insert(Node* node, LPaletteColor color)
{
    for (int depth = 0; depth < kDepth; ++depth) {
        if (node->IsLeaf()) {
            if (node->color == color)
                break;
            // Two colours need a branch: the old one moves down.
            std::unique_ptr<Node>& old = ChildFor(*node, node->color, depth);
            old = std::make_unique<Node>();
            old->color = node->color;
            // With the count at 0 the node is a branch now. If both colours belong to the same
            // child, the next round splits that one in turn.
            old->pixel_count = std::exchange(node->pixel_count, 0);
        }
        std::unique_ptr<Node>& child = ChildFor(*node, color, depth);
        if (!child) {
            child = std::make_unique<Node>();
            child->color = color;
            child->pixel_count = 1;
            return true;
        }
        node = child.get();
    }
    ++node->pixel_count;
    return false;
}

void LPaletteOctree::AddColor(LPaletteColor color)
{
    // With a limit of 256 the tree is reduced when the leaf 513 arrives.
    constexpr size_t slack = 256; // to reduce the tree takes time
    if (m_leaf_count == 0) {
        m_root.color = color;
        m_root.pixel_count = 1;
        m_leaf_count = 1;
    } else if (Insert(&m_root, color) && ++m_leaf_count > m_limit + slack) {
        Reduce();
    }
}

// Returns how many pixels there are below the node.
uint64_t LPaletteOctree::CollectBranches(Node& node, int depth, std::vector<Branch>& branches)
{
    uint64_t pixel_count = node.pixel_count;
    for (auto& child : node.children) {
        if (!child || child->IsLeaf()) {
            pixel_count += child ? child->pixel_count : 0;
            continue;
        }
        // An index and not a reference, since the recursion may move the vector's contents.
        const size_t place = branches.size();
        branches.push_back({child.get(), depth, 0});
        const uint64_t below = CollectBranches(*child, depth + 1, branches);
        branches[place].pixel_count = below;
        pixel_count += below;
    }
    return pixel_count;
}

void LPaletteOctree::Reduce()
{
    std::vector<Branch> branches;
    CollectBranches(m_root, 1, branches);
    // A branch comes after those inside it.
    std::ranges::stable_sort(branches, [](const Branch& a, const Branch& b) {
        // A branch has at least as many pixels as any inside it, and on a tie the deeper one goes
        // first. The other way round, a merge would free nodes that the list still points to.
        return a.pixel_count != b.pixel_count ? a.pixel_count < b.pixel_count : a.depth > b.depth;
    });
    for (const Branch& branch : branches) {
        if (m_leaf_count <= m_limit)
            break;
        // Counted before the merge, while the leaves exist: 5 become one, so 4 go.
        m_leaf_count -= branch.node->CountLeaves() - 1;
        branch.node->Merge();
    }
}

std::vector<LPaletteColor> LPaletteOctree::GetPalette()
{
    Reduce();
    std::vector<LPaletteColor> colors;
    m_root.AppendLeaves(colors);
    return colors;
}
