#pragma once

#include "image/buffers/palette.h"

// Collects colours in a tree that branches by their bits, highest first, and merges the rarest branches when they
// become too many.
class LPaletteOctree {
public:
    explicit LPaletteOctree(size_t color_limit) : m_limit(color_limit) {}

    void AddColor(LPaletteColor color);

    // The colours, at most as many as the limit, but at least one for each branch of the root.
    std::vector<LPaletteColor> GetPalette();

private:
    struct Node {
        LPaletteColor color = {};
        uint64_t pixel_count = 0; // of a leaf, which stands for one colour
        std::array<std::unique_ptr<Node>, 8> children;

        bool IsLeaf() const { return pixel_count > 0; }
        size_t CountLeaves() const;
        void Merge();
        void AppendLeaves(std::vector<LPaletteColor>& colors) const;
    };
    struct Branch {
        Node* node;
        int depth;
        uint64_t pixel_count;
    };

    static std::unique_ptr<Node>& ChildFor(Node& node, LPaletteColor color, int depth);
    static bool Insert(Node* node, LPaletteColor color);
    static uint64_t CollectBranches(Node& node, int depth, std::vector<Branch>& branches);
    void Reduce();

    size_t m_limit;
    size_t m_leaf_count = 0;
    Node m_root;
};
