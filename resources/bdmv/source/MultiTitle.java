import java.awt.Color;
import java.awt.Font;
import java.awt.FontMetrics;
import java.awt.Graphics;
import java.awt.Image;
import java.util.ArrayList;
import java.util.List;

import org.bluray.ui.event.HRcEvent;
import org.dvb.ui.FontFactory;

// A button for each title, below each other, on as many pages as it takes. After a title the menu comes back.
public class MultiTitle extends Menu {
    // A place on the page, with its picture as it is and as it is when chosen.
    private class Button {
        final Image normal;
        final Image selected;
        int x;
        int y;

        Button(String name) throws InterruptedException {
            normal = readPicture(name + "_normal");
            selected = readPicture(name + "_selected");
        }

        int width() {
            return normal.getWidth(null);
        }

        int height() {
            return normal.getHeight(null);
        }

        void draw(Graphics g, boolean isChosen) {
            g.drawImage(isChosen && selected != null ? selected : normal, x, y, null);
            if (!isChosen)
                return;
            g.setColor(color);
            for (int i = 0; i < FRAME; i++)
                g.drawRect(x + i, y + i, width() - 2 * i - 1, height() - 2 * i - 1);
        }
    }

    private static final int FRAME = 4;
    private static final int SHADOW = 2;

    private final List titles = new ArrayList();     // their names
    private List firstItems;                         // of each title, in the playlist
    private final List titleButtons = new ArrayList();
    private Button previous;
    private Button next;

    private Color color = Color.white;
    private String align = "";

    private int page;
    private int chosen; // counts the titles of the page, then "Next", then "Previous"

    protected void load() throws Exception {
        List names = readLines("titles.txt");
        titles.addAll(names.subList(1, 1 + numberAt(names, 0)));
        firstItems = readLines("playitems.txt");
        loadTitleButtons();
        loadPageButtons();
    }

    private void loadTitleButtons() throws Exception {
        List layout = readLines("titlepos.txt");
        int x = numberAt(layout, 0);
        int y = numberAt(layout, 1);
        int gap = numberAt(layout, 2);
        for (int i = 0; true; i++) {
            Button button = new Button("Button" + i);
            if (button.normal == null)
                break;
            button.x = x;
            button.y = y;
            y += button.height() + gap;
            titleButtons.add(button);
        }
        // The next line names the font, whose file is on the disc as "Menu".
        setFont(new FontFactory().createFont("Menu", Font.PLAIN, numberAt(layout, 4)));
        color = new Color(Integer.parseInt((String) layout.get(5), 16));
        align = (String) layout.get(6);
    }

    private void loadPageButtons() throws Exception {
        List places = readLines("navipos.txt");
        if (places.isEmpty())
            return;
        previous = new Button("Previous");
        previous.x = numberAt(places, 0);
        previous.y = numberAt(places, 1);
        next = new Button("Next");
        next.x = numberAt(places, 2);
        next.y = numberAt(places, 3);
    }

    private int firstTitle() {
        return page * titleButtons.size();
    }

    private int countTitles() {
        return Math.min(titleButtons.size(), titles.size() - firstTitle());
    }

    private boolean hasNext() {
        return firstTitle() + countTitles() < titles.size();
    }

    private int countButtons() {
        return countTitles() + (hasNext() ? 1 : 0) + (page > 0 ? 1 : 0);
    }

    private boolean isNextChosen() {
        return hasNext() && chosen == countTitles();
    }

    private boolean isPreviousChosen() {
        return chosen >= countTitles() && !isNextChosen();
    }

    protected void draw(Graphics g) {
        for (int i = 0; i < countTitles(); i++) {
            Button button = (Button) titleButtons.get(i);
            button.draw(g, i == chosen);
            drawName(g, (String) titles.get(firstTitle() + i), button);
        }
        if (hasNext())
            next.draw(g, isNextChosen());
        if (page > 0)
            previous.draw(g, isPreviousChosen());
    }

    private void drawName(Graphics g, String name, Button button) {
        FontMetrics metrics = g.getFontMetrics(getFont());
        int room = button.width() - metrics.stringWidth(name);
        int x = button.x + (align.equals("left") ? 0 : align.equals("right") ? room : room / 2);
        int above = button.height() - metrics.getAscent() - metrics.getDescent();
        boolean isAtTop = !align.equals("centre") && !align.equals("bottom");
        int y = button.y + metrics.getAscent() + (isAtTop ? 0 : align.equals("bottom") ? above : above / 2);
        g.setFont(getFont());
        g.setColor(Color.black);
        g.drawString(name, x + SHADOW, y + SHADOW);
        g.setColor(color);
        g.drawString(name, x, y);
    }

    protected void press(int key) {
        int count = countButtons();
        boolean isBetweenPages = chosen >= countTitles() && count == countTitles() + 2;
        if (isBetweenPages && (key == HRcEvent.VK_LEFT || key == HRcEvent.VK_RIGHT))
            chosen = key == HRcEvent.VK_LEFT ? count - 1 : count - 2; // they stand beside each other
        else if (key == HRcEvent.VK_DOWN || key == HRcEvent.VK_RIGHT)
            chosen = (chosen + 1) % count;
        else if (key == HRcEvent.VK_UP || key == HRcEvent.VK_LEFT)
            chosen = (chosen + count - 1) % count;
        else if (key == HRcEvent.VK_ENTER)
            enter();
    }

    private void enter() {
        if (chosen >= countTitles()) {
            page += isNextChosen() ? 1 : -1;
            chosen = 0;
            return;
        }
        int title = firstTitle() + chosen;
        boolean isLast = title + 1 == titles.size();
        play(numberAt(firstItems, title), isLast ? TO_THE_END : numberAt(firstItems, title + 1));
    }
}
